-- Catching up: everything that a phone missed, over all its chats at once.
create function public.sync_messages(cursors jsonb, max_rows integer default 400)
returns jsonb
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  me uuid := private.caller();
  -- Previews make rows large; a phone on a weak line gets what it can take.
  max_characters constant integer := 2000000;
  page constant integer := least(greatest(max_rows, 1), 1000);
  answer jsonb;
begin
  with missed as materialized (
    select m.id, m.created_at
    from jsonb_to_recordset(cursors) wanted (c uuid, t text)
    join public.conversation_members own
      on own.conversation_id = wanted.c and own.user_id = me
    cross join lateral (
      select id, created_at from public.messages
      where conversation_id = wanted.c
        -- "t is null or …" would read the chat from its beginning.
        and created_at > coalesce(nullif(wanted.t, '')::timestamptz, '-infinity')
        and (expires_at is null or expires_at > now())
      order by created_at
      limit page + 1
    ) m
    order by m.created_at, m.id
    limit page + 1
  ),
  sized as (
    select m as message, a as attachment, m.created_at, m.id,
      row_number() over in_order as place,
      sum(coalesce(length(m.content), 0) + coalesce(length(m.ciphertext), 0)
        + coalesce(length(a.thumbnail), 0)) over in_order as characters
    from missed
    join public.messages m using (id)
    left join public.attachments a on a.message_id = m.id
    window in_order as (order by m.created_at, m.id)
  ),
  sent as (
    select * from sized
    where place <= page and (place = 1 or characters <= max_characters)
  )
  select jsonb_build_object(
    'messages', coalesce(jsonb_agg(to_jsonb(message) order by created_at, id), '[]'),
    'attachments', coalesce(
      jsonb_agg(to_jsonb(attachment) order by created_at, id)
        filter (where (attachment).id is not null), '[]'),
    'more', count(*) < (select count(*) from missed)
  )
  into answer from sent;

  -- Whoever is told of a removed file and has no copy of it needs it back.
  insert into private.attachment_needs (attachment_id, user_id)
  select a.id, me
  from jsonb_to_recordset(answer -> 'attachments') a (id uuid, storage_deleted_at text)
  where a.storage_deleted_at is not null and not private.holds_copy(a.id, me)
  on conflict do nothing;
  return answer;
end $$;
grant execute on function public.sync_messages to authenticated;

-- What somebody has read on one phone isn't new on another. Whoever opens a chat
-- reads all of it, so one time for each chat says enough, and a new phone learns of
-- years in a single answer.
create function public.list_read_marks(since timestamptz default null)
returns table (conversation_id uuid, read_through timestamptz)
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
    select m.conversation_id, max(m.created_at)
    from public.message_receipts r join public.messages m on m.id = r.message_id
    where r.user_id = me and (
      r.read_at > coalesce(since, '-infinity') or r.delivered_at < delivered_before
    )
    group by m.conversation_id;
end $$;
grant execute on function public.list_read_marks to authenticated;
