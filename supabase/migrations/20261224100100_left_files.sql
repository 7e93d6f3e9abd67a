-- An upload that broke off goes on later, with the parts that are here. Those that no
-- message names go after 30 days; a part that came since keeps the others of its file.
create or replace function private.clear_leftovers() returns void
language plpgsql security definer set search_path = '' as $$
begin
  delete from private.web_links where expires_at < now();
  insert into private.objects_to_remove
  select bucket_id, name from storage.objects o
  where bucket_id = 'avatars' and created_at < now() - interval '1 day'
    and not exists (select from private.profiles where avatar_url = o.name)
    and not exists (select from public.conversations where avatar_url = o.name)
  on conflict do nothing;
  insert into private.objects_to_remove
  select bucket_id, name
  from storage.objects o
  cross join lateral (select regexp_replace(o.name, '\.p\d{3}$', '') as path) file
  where bucket_id in ('chat-media', 'documents', 'voice-notes')
    and created_at < now() - interval '30 days'
    and not exists (select from public.attachments where storage_path in (path, o.name))
    and not exists (
      select from storage.objects part
      where part.bucket_id = o.bucket_id
        and part.name = any (array(select private.object_names(path, 1000)))
        and part.created_at >= now() - interval '30 days'
    )
  on conflict do nothing;
end $$;
