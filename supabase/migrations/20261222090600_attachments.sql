-- Files of messages, and the buckets that hold files.

create table public.attachments (
  id uuid primary key default gen_random_uuid(),
  message_id uuid not null unique references public.messages on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  storage_bucket text not null
    check (storage_bucket in ('chat-media', 'documents', 'voice-notes')),
  storage_path text not null,
  mime_type text not null,
  byte_size bigint not null,
  duration_ms integer,
  width integer,
  height integer,
  waveform jsonb,
  thumbnail text check (char_length(thumbnail) <= 64000),
  file_name text,
  cipher_nonce text,
  encryption_version integer not null default 0,
  key_epoch integer,
  cipher_chunk_bytes integer,
  -- A file of several parts has none at the bare path.
  part_count integer not null default 1 check (part_count between 1 and 1000),
  storage_deleted_at timestamptz,
  created_at timestamptz not null default now()
);
alter table public.attachments enable row level security;
create index attachments_by_conversation on public.attachments (conversation_id);
create index attachments_by_path on public.attachments (storage_path);

create policy "files in own chats" on public.attachments for select to authenticated
  using (conversation_id = any ((select private.my_chats())::uuid[]));
-- The path must lie in the sender's folder of this chat: when the message goes,
-- the server removes what the row names.
create policy "senders attach" on public.attachments for insert to authenticated
  with check (
    storage_path like (select auth.uid()) || '/' || conversation_id || '/%'
    and exists (
      select from public.messages m
      where m.id = message_id and m.conversation_id = attachments.conversation_id
        and m.sender_id = (select auth.uid()) and m.deleted_at is null
    )
  );
grant select,
  insert (message_id, conversation_id, storage_bucket, storage_path, mime_type,
    byte_size, duration_ms, width, height, waveform, thumbnail, file_name,
    cipher_nonce, encryption_version, key_epoch, cipher_chunk_bytes, part_count)
  on public.attachments to authenticated;

create trigger announce_attachment after insert on public.attachments
  for each row execute function private.announce_row('attachment');

-- The work list of the storage job: only the storage service itself may delete
-- objects, or the files behind them would stay.
create table private.objects_to_remove (
  bucket text not null,
  name text not null,
  primary key (bucket, name)
);
alter table private.objects_to_remove enable row level security;

create function private.object_names(path text, part_count integer) returns setof text
language sql immutable set search_path = '' as $$
  select case when part_count = 1 then path
    else path || '.p' || lpad(part::text, 3, '0') end
  from generate_series(0, part_count - 1) part
$$;

create function private.remove_objects(bucket text, path text, part_count integer)
returns void
language sql security definer set search_path = '' as $$
  insert into private.objects_to_remove
  select remove_objects.bucket, name
  from private.object_names(path, remove_objects.part_count) name
  on conflict do nothing
$$;

create function private.remove_attachment_objects() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.remove_objects(old.storage_bucket, old.storage_path, old.part_count);
  return null;
end $$;
create trigger remove_attachment_objects after delete on public.attachments
  for each row execute function private.remove_attachment_objects();

create function private.drop_attachment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.attachments where message_id = new.id;
  return null;
end $$;
create trigger drop_attachment after update on public.messages
  for each row when (old.deleted_at is null and new.deleted_at is not null)
  execute function private.drop_attachment();

-- All buckets are private; phones read through signed links.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values
  ('avatars', 'avatars', false, 5242880, array['image/jpeg']),
  -- Encrypted files have no type that could be listed.
  ('chat-media', 'chat-media', false, 52428800, null),
  ('documents', 'documents', false, 52428800, null),
  ('voice-notes', 'voice-notes', false, 52428800, null);

-- Chat files are named <sender>/<chat>/<message>…
create policy "read files of own chats" on storage.objects for select to authenticated
  using (
    bucket_id in ('chat-media', 'documents', 'voice-notes')
    and (
      (storage.foldername(name))[2] = any ((select private.my_chats())::text[])
      or (storage.foldername(name))[1] = (select auth.uid())::text
    )
  );
create policy "store files in own chats" on storage.objects for insert to authenticated
  with check (
    bucket_id in ('chat-media', 'documents', 'voice-notes')
    and (storage.foldername(name))[1] = (select auth.uid())::text
    and (storage.foldername(name))[2] = any ((select private.my_chats())::text[])
  );
create policy "remove own chat files" on storage.objects for delete to authenticated
  using (
    bucket_id in ('chat-media', 'documents', 'voice-notes')
    and (storage.foldername(name))[1] = (select auth.uid())::text
  );

-- Pictures of people are named <person>/avatar-…, those of groups
-- <uploader>/group-<chat>-…
create function private.may_see_picture(name text) returns boolean
language sql stable security definer set search_path = '' as $$
  select case
    when name ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/avatar-' then
      private.allows(left(name, 36)::uuid, auth.uid(), 'profile_photo')
    when name like '%/group-%' then
      left(split_part(name, '/group-', 2), 36) = any (private.my_chats()::text[])
    else false
  end
$$;
grant execute on function private.may_see_picture to authenticated;

create policy "see pictures" on storage.objects for select to authenticated
  using (
    bucket_id = 'avatars' and (
      (storage.foldername(name))[1] = (select auth.uid())::text
      or private.may_see_picture(name)
    )
  );
create policy "store own pictures" on storage.objects for insert to authenticated
  with check (
    bucket_id = 'avatars'
    and (storage.foldername(name))[1] = (select auth.uid())::text
  );
