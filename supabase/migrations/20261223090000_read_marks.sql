-- What somebody has read on one phone isn't new on another. Whoever opens a chat
-- reads all of it, so one time for each chat says enough, and a new phone learns of
-- years in a single answer.
create index message_receipts_by_reading on public.message_receipts (user_id, read_at);
drop index public.message_receipts_by_user;

create function public.list_read_marks(since timestamptz default null)
returns table (conversation_id uuid, read_through timestamptz)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  -- Of those who keep their reading to themselves only deliveries are known. A
  -- phone that asks for the first time has received nothing yet, so whatever was
  -- delivered was so on another one.
  by_delivery boolean := since is null
    and private.privacy_choice(me, 'read_receipts') is not distinct from 'false';
begin
  return query
    select m.conversation_id, max(m.created_at)
    from public.message_receipts r join public.messages m on m.id = r.message_id
    where r.user_id = me
      and (r.read_at > coalesce(since, '-infinity') or by_delivery)
    group by m.conversation_id;
end $$;
grant execute on function public.list_read_marks to authenticated;
