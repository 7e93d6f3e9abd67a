-- Of those who keep their reading to themselves only deliveries are known. A phone
-- that asks for the first time takes these for reading, but only those from before it
-- signed in: later ones may be its own, of messages that nobody has seen yet.
create or replace function public.list_read_marks(since timestamptz default null)
returns table (conversation_id uuid, read_through timestamptz)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  delivered_before timestamptz := (
    select created_at from auth.sessions
    where id::text = auth.jwt() ->> 'session_id' and since is null
      and private.privacy_choice(me, 'read_receipts') is not distinct from 'false'
  );
begin
  return query
    select m.conversation_id, max(m.created_at)
    from public.message_receipts r join public.messages m on m.id = r.message_id
    where r.user_id = me and (
      r.read_at > coalesce(since, '-infinity') or r.delivered_at < delivered_before
    )
    group by m.conversation_id;
end $$;
