-- Phones call these at each start. A session that is compared as text is looked for among
-- those of everybody.

create or replace function public.claim_push_token(
  push_token text, push_platform text, keep_user_ids uuid[] default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  delete from public.device_push_tokens
  where token = push_token and user_id <> me
    and user_id <> all (coalesce(keep_user_ids, '{}'));
  -- Whoever has just signed out may still ask, and gets none.
  insert into public.device_push_tokens (user_id, token, platform, session_id)
  select me, push_token, push_platform, id
  from auth.sessions where id = (auth.jwt() ->> 'session_id')::uuid
  on conflict (user_id, token) do update set
    platform = excluded.platform, updated_at = excluded.updated_at,
    session_id = excluded.session_id;
  -- Nobody has so many phones, and each of them costs a push for every message.
  delete from public.device_push_tokens
  where user_id = me and token in (
    select token from public.device_push_tokens
    where user_id = me order by updated_at desc offset 10
  );
end $$;

create or replace function public.list_read_marks(since timestamptz default null)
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
    where id = (auth.jwt() ->> 'session_id')::uuid and since is null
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
