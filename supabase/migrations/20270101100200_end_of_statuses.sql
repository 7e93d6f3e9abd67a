-- A day later nothing is left of a status.

create function private.delete_expired_statuses() returns void
language sql security definer set search_path = '' as $$
  delete from public.statuses where expires_at <= now();
  delete from private.withdrawn_statuses where withdrawn_at < now() - interval '1 day';
$$;
-- Each minute: those of an hour together would keep all other files waiting to be removed.
select cron.schedule('delete expired statuses', '* * * * *',
  'select private.delete_expired_statuses()');

-- As before, and what was stored for a status that nobody shared.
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
  insert into private.objects_to_remove
  select bucket_id, name from storage.objects o
  where bucket_id = 'status-media' and created_at < now() - interval '1 day'
    and not exists (select from public.statuses where media_path = o.name)
  on conflict do nothing;
end $$;
