-- Backups of chats and files, sealed by the phones that make them.

-- No limit of its own: a chat backup is one file, and grows with the chats.
insert into storage.buckets (id, name, public, allowed_mime_types)
values ('encrypted-backups', 'encrypted-backups', false, array['application/octet-stream']);

-- Everybody has a folder with thousands of files. The storage service looks for names in
-- ways that no index helps, so these two bounds have to: "0" comes after "/".
create policy "see own backups" on storage.objects for select to authenticated
  using (
    bucket_id = 'encrypted-backups'
    and name > (select auth.uid()) || '/' and name < (select auth.uid()) || '0'
  );
-- Whoever steals a linked computer can fetch what is sealed, but neither remove backups
-- nor add any.
grant execute on function private.is_linked to authenticated;
create policy "store own backups" on storage.objects for insert to authenticated
  with check (
    bucket_id = 'encrypted-backups'
    and (storage.foldername(name))[1] = (select auth.uid())::text
    and not (select private.is_linked(auth.jwt() ->> 'session_id'))
  );
create policy "remove own backups" on storage.objects for delete to authenticated
  using (
    bucket_id = 'encrypted-backups'
    and (storage.foldername(name))[1] = (select auth.uid())::text
    and not (select private.is_linked(auth.jwt() ->> 'session_id'))
  );
