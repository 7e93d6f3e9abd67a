-- What somebody has read on one phone isn't new on another. A phone that was away may
-- read what is new before it has fetched the rest, so one time for each chat doesn't say
-- enough: the answer names stretches of a chat in which everything was read. There are
-- few of them, so a new phone still learns of years in a single answer.
drop function public.list_read_marks;
create function public.list_read_marks(since timestamptz default null)
returns table (
  conversation_id uuid, read_from timestamptz, read_through timestamptz
)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  -- Of those who keep their reading to themselves only deliveries are known. A phone
  -- that asks for the first time takes these for reading, but only those from before it
  -- signed in: later ones may be its own, of messages that nobody has seen yet.
  delivered_before timestamptz := (
    select created_at from auth.sessions
    where id::text = auth.jwt() ->> 'session_id' and since is null
      and private.privacy_choice(me, 'read_receipts') is not distinct from 'false'
  );
begin
  return query
    with chats as (
      select m.conversation_id as chat, min(m.created_at) as first, max(m.created_at) as last
      from public.message_receipts r join public.messages m on m.id = r.message_id
      where r.user_id = me and (
        r.read_at > coalesce(since, '-infinity') or r.delivered_at < delivered_before
      )
      group by m.conversation_id
    ),
    received as (
      select c.chat, m.created_at,
        coalesce(r.read_at is not null or r.delivered_at < delivered_before, false)
          as is_read
      from chats c
      join public.messages m on m.conversation_id = c.chat
        and m.created_at between c.first and c.last and m.sender_id <> me
      left join public.message_receipts r on r.message_id = m.id and r.user_id = me
    ),
    stretches as (
      select *, count(*) filter (where not is_read)
        over (partition by chat order by created_at) as unread_before
      from received
    )
    select chat, min(created_at), max(created_at) from stretches
    where is_read group by chat, unread_before;
end $$;
grant execute on function public.list_read_marks to authenticated;
