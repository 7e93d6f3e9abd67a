-- What the server does by the clock. Jobs that must reach the storage service or
-- the push relay run in the server function `timed-jobs`; the procedures for it
-- answer nobody else.

create function private.delete_expired_messages() returns void
language sql security definer set search_path = '' as $$
  delete from public.messages where expires_at <= now()
$$;

-- When everybody has a file, or after 30 days: since it was stored, or since it was
-- put back for somebody who hasn't fetched it yet.
create function private.expire_stored_media() returns void
language sql security definer set search_path = '' as $$
  with expired as (
    update public.attachments a set storage_deleted_at = now()
    where a.storage_deleted_at is null and (
      greatest(a.created_at, (
        select max(asked_at) from private.attachment_needs where attachment_id = a.id
      )) < now() - interval '30 days'
      or not exists (
        select from public.conversation_members m
        where m.conversation_id = a.conversation_id
          and not private.holds_copy(a.id, m.user_id)
      )
    )
    returning a.*
  )
  select private.remove_objects(storage_bucket, storage_path, part_count) from expired
$$;

create function private.clear_leftovers() returns void
language plpgsql security definer set search_path = '' as $$
begin
  delete from private.web_links where expires_at < now();
  insert into private.objects_to_remove
  select bucket_id, name from storage.objects o
  where bucket_id = 'avatars' and created_at < now() - interval '1 day'
    and not exists (select from private.profiles where avatar_url = o.name)
    and not exists (select from public.conversations where avatar_url = o.name)
  on conflict do nothing;
end $$;

create function public.list_objects_to_remove()
returns table (bucket text, names text[])
language sql stable security definer set search_path = '' as $$
  select bucket, array_agg(name)
  from (select * from private.objects_to_remove limit 1000) next
  group by bucket
$$;

create function public.confirm_removed_objects(from_bucket text, removed text[])
returns void
language sql security definer set search_path = '' as $$
  delete from private.objects_to_remove
  where bucket = from_bucket and name = any (removed)
$$;

-- Whom to ask next for which removed files: one holder at a time, the next one
-- after an hour, and nobody once all were asked. An earlier holder may have put
-- back half a file: `objects` are the names to clear before the new one begins.
create function public.next_media_requests()
returns table (holder uuid, attachment_ids uuid[], objects jsonb, tokens text[])
language sql security definer set search_path = '' as $$
  with waiting as (
    select a.id, a.conversation_id, a.storage_bucket,
      array(select private.object_names(a.storage_path, a.part_count)) as names,
      array(
        select unnest(asked) from private.attachment_needs where attachment_id = a.id
      ) as asked
    from public.attachments a
    where a.storage_deleted_at is not null and (
      select coalesce(max(asked_at), '-infinity') < now() - interval '1 hour'
      from private.attachment_needs where attachment_id = a.id
      having count(*) > 0
    )
  ),
  chosen as (
    select w.*, h.user_id as holder,
      row_number() over (partition by h.user_id order by w.id) as place
    from waiting w
    left join lateral (
      select m.user_id from public.conversation_members m
      left join private.user_activity seen using (user_id)
      where m.conversation_id = w.conversation_id and m.user_id <> all (w.asked)
        and private.holds_copy(w.id, m.user_id)
      order by seen.last_seen_at desc nulls last limit 1
    ) h on true
    where not exists (
      select from private.objects_to_remove
      where bucket = w.storage_bucket and name = any (w.names)
    )
  ),
  given_up as (
    delete from private.attachment_needs
    where attachment_id in (select id from chosen where holder is null)
  ),
  asked as (
    update private.attachment_needs n
    set asked = chosen.asked || chosen.holder, asked_at = now()
    from chosen
    where n.attachment_id = chosen.id and chosen.holder is not null and chosen.place <= 50
  )
  select holder, array_agg(id),
    jsonb_agg(jsonb_build_object('bucket', storage_bucket, 'names', names)),
    array(select token from public.device_push_tokens where user_id = holder)
  from chosen
  where holder is not null and place <= 50
  group by holder
$$;

create function public.request_media(holder uuid, attachment_ids uuid[]) returns void
language sql security definer set search_path = '' as $$
  select private.announce(
    array[holder], 'media_request', jsonb_build_object('attachment_ids', attachment_ids))
$$;

grant execute on function
  public.list_objects_to_remove, public.confirm_removed_objects,
  public.next_media_requests, public.request_media
to service_role;

-- The address of the project and the key of its functions are kept in the vault:
--   select vault.create_secret('https://….supabase.co', 'project_url');
--   select vault.create_secret('…', 'service_role_key');
create function private.run_server_function(function_name text) returns void
language sql security definer set search_path = '' as $$
  select net.http_post(
    url := project.decrypted_secret || '/functions/v1/' || function_name,
    headers := jsonb_build_object(
      'Content-Type', 'application/json',
      'Authorization', 'Bearer ' || service.decrypted_secret),
    timeout_milliseconds := 60000)
  from vault.decrypted_secrets project, vault.decrypted_secrets service
  where project.name = 'project_url' and service.name = 'service_role_key'
$$;

select cron.schedule('delete expired messages', '* * * * *',
  'select private.delete_expired_messages()');
select cron.schedule('storage and media requests', '* * * * *',
  $$select private.run_server_function('timed-jobs')$$);
select cron.schedule('expire stored media', '7 * * * *',
  'select private.expire_stored_media()');
select cron.schedule('clear leftovers', '23 3 * * *',
  'select private.clear_leftovers()');
