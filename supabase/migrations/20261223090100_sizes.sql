-- What people send to others has a size, or one of them could keep a phone on a
-- slow line busy for ever. The field for messages takes 65,536 characters; texts grow
-- on their way out. What lies here already may be longer.

alter table public.messages add constraint text_fits check (
  char_length(content) <= 100000 and octet_length(ciphertext) <= 400000
) not valid;

-- Whoever opens the earlier versions gets all of them.
create function private.limit_versions() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (select count(*) from public.message_edits where message_id = old.id) >= 100 then
    raise exception 'This message has been edited too often.';
  end if;
  return new;
end $$;
create trigger limit_versions before update on public.messages
  for each row when (current_user = 'authenticated' and new.deleted_at is null)
  execute function private.limit_versions();

create policy "attachments fit" on public.attachments as restrictive
  for insert to authenticated with check (
    char_length(storage_path) <= 500 and char_length(mime_type) <= 255
    and coalesce(char_length(file_name), 0) <= 2000
    and coalesce(char_length(waveform::text), 0) <= 1000
    and coalesce(char_length(cipher_nonce), 0) <= 100
  );

-- Where rows change with every message, a long one of before must not stay.
update private.profiles set avatar_url = null where char_length(avatar_url) > 200;
alter table private.profiles
  add constraint picture_fits check (char_length(avatar_url) <= 200);
update public.conversations set avatar_url = null where char_length(avatar_url) > 200;
alter table public.conversations
  add constraint picture_fits check (char_length(avatar_url) <= 200);
-- Read for everybody who looks at the person.
alter table public.user_settings add constraint choices_fit check (
  char_length(privacy::text) <= 10000 and char_length(notifications::text) <= 10000
) not valid;

-- Everybody in a chat fetches the devices of the others, and the keys from them.
alter table public.devices add constraint row_fits check (
  char_length(device_name) <= 1000 and char_length(platform) <= 50
  and char_length(app_version) <= 100
  and char_length(identity_signing_public_key) <= 200
  and char_length(identity_kx_public_key) <= 200
  and char_length(identity_kx_signature) <= 200
) not valid;
alter table public.conversation_session_keys add constraint row_fits check (
  char_length(wrapped_key) <= 500 and char_length(signature) <= 500
) not valid;

create or replace function public.sync_messages(cursors jsonb, max_rows integer default 400)
returns jsonb
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  me uuid := private.caller();
  page constant integer := least(greatest(max_rows, 1), 1000);
  -- Long texts and previews make rows large. A phone that asks for few rows has a
  -- weak line, and gets what that can take.
  max_characters constant integer := 5000 * page;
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
