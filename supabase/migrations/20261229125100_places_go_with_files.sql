-- What somebody was just putting back goes with the message, too: it would stay readable
-- in its chat for 30 days. All who put a file back have folders within one of its own,
-- and their names begin with 0 to f. The two bounds let the index find them.
create or replace function private.remove_attachment_objects() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  folder text := concat_ws('/',
    split_part(old.storage_path, '/', 1), old.conversation_id, old.id, '');
begin
  perform private.remove_objects(old.storage_bucket, old.storage_path, old.part_count);
  insert into private.objects_to_remove
  select bucket_id, name from storage.objects
  where bucket_id = old.storage_bucket
    and name > folder and name < folder || 'g' and starts_with(name, folder)
  on conflict do nothing;
  return null;
end $$;
