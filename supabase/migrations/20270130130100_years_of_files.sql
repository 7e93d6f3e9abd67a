-- A new phone is told of years of files that the server has let go of. No phone fetches
-- those of more than 30 days by itself, so nobody else's has to put them back until
-- somebody taps one. The rest is as before.
create or replace function public.sync_messages(cursors jsonb, max_rows integer default 400)
returns jsonb
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  me uuid := private.caller();
  page constant integer := least(greatest(max_rows, 1), 1000);
  -- So many of each chat fill the page. Only where chats have fewer, others give more.
  few constant integer := page / greatest(jsonb_array_length(cursors), 1) + 1;
  -- Long texts and previews make rows large. A phone that asks for few rows has a
  -- weak line, and gets what that can take.
  max_bytes constant integer := 5000 * page;
  -- Of a chat, as long as others come to their end in the same answer: on a weak line
  -- these would wait for all the rest of it.
  small_share constant integer := 100000;
  -- What has come a moment ago waits for others: else whoever goes on writing there
  -- would keep a text that fills an answer from ever coming.
  served constant uuid[] := array(
    select c from jsonb_to_recordset(cursors) wanted (c uuid, t text)
    where nullif(t, '')::timestamptz > now() - interval '30 seconds'
  );
  answer jsonb;
begin
  with begun as materialized (
    select wanted.c as chat, m.*
    from jsonb_to_recordset(cursors) wanted (c uuid, t text)
    join public.conversation_members own
      on own.conversation_id = wanted.c and own.user_id = me
    cross join lateral (
      select id, created_at, row_number() over (order by created_at) as turn
      from public.messages
      where conversation_id = wanted.c
        -- "t is null or …" would read the chat from its beginning.
        and created_at > coalesce(nullif(wanted.t, '')::timestamptz, '-infinity')
        and (expires_at is null or expires_at > now())
      order by created_at
      limit few
    ) m
  ),
  missed as materialized (
    select id, created_at, turn from begun
    union all
    select m.* from begun cross join lateral (
      select id, created_at, few + row_number() over (order by created_at) as turn
      from public.messages
      where conversation_id = begun.chat and created_at > begun.created_at
        and (expires_at is null or expires_at > now())
      order by created_at
      limit page + 1
    ) m
    where begun.turn = few and (select count(*) from begun) <= page
    order by turn, created_at, id
    limit page + 1
  ),
  sized as (
    select m as message, a as attachment, m.created_at, m.id, bytes,
      sum(bytes) over of_chat as share,
      lead(m.id) over of_chat is null as is_last
    from (select id from missed order by turn, created_at, id limit page) taken
    join public.messages m using (id)
    left join public.attachments a on a.message_id = m.id
    cross join lateral (
      select coalesce(octet_length(m.content), 0) + coalesce(octet_length(m.ciphertext), 0)
        + coalesce(octet_length(a.thumbnail), 0) as bytes
    ) size
    window of_chat as (partition by m.conversation_id order by m.created_at, m.id)
  ),
  -- Chats of which little waits come to their end first.
  placed as (
    select *, row_number() over in_order as place, sum(bytes) over in_order as total,
      (message).conversation_id = first_value((message).conversation_id)
        over (order by share, created_at, id) as is_least,
      bool_or(is_last and share <= small_share) over in_order as ends_one
    from sized
    window in_order as (
      order by (message).conversation_id = any (served), share, created_at, id
    )
  ),
  sent as (
    select * from placed
    where place = 1 or total <= max_bytes and (share <= small_share or not ends_one)
  )
  select jsonb_build_object(
    -- While there is more, phones ask again for the last message of an answer. It is one
    -- of the chat of which least waits: otherwise whoever wrote a short text elsewhere
    -- for each answer would keep the fullest chat from ever getting on.
    'messages', coalesce(jsonb_agg(to_jsonb(message) order by is_least, place), '[]'),
    'attachments', coalesce(
      jsonb_agg(to_jsonb(attachment) order by place)
        filter (where (attachment).id is not null), '[]'),
    'more', count(*) < (select count(*) from missed)
  )
  into answer from sent;

  -- Whoever is told of a removed file and has no copy of it needs it back.
  insert into private.attachment_needs (attachment_id, user_id)
  select a.id, me
  from jsonb_to_recordset(answer -> 'attachments')
    a (id uuid, created_at timestamptz, storage_deleted_at text)
  where a.storage_deleted_at is not null and a.created_at > now() - interval '30 days'
    and not private.holds_copy(a.id, me)
  on conflict do nothing;
  return answer;
end $$;
