-- A photo is no way to say something new later: where only admins write, a member could
-- lay another file in its place, or one that was missing until then. Phones store a file
-- before they name it, and put back only what the server has removed.
create function private.is_named(bucket text, object_name text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.attachments
    where storage_bucket = bucket and storage_deleted_at is null
      and storage_path in (object_name, regexp_replace(object_name, '\.p\d{3}$', ''))
  )
$$;
grant execute on function private.is_named to authenticated;
create policy "files of messages stay as they are" on storage.objects as restrictive
  for insert to authenticated with check (not private.is_named(bucket_id, name));
