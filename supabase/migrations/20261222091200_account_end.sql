-- One active phone for each account, and the end of an account.

-- Revokes all other devices without telling them "device_revoked": the new phone
-- signs their sessions out and says why on the account's own channel.
create function public.claim_active_device(
  p_device_id uuid, p_device_name text, p_platform text, p_app_version text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  insert into public.devices as known
    (id, user_id, device_name, platform, app_version, last_active_at)
  values (p_device_id, me, p_device_name, p_platform, p_app_version, now())
  on conflict (id) do update set
    device_name = excluded.device_name, platform = excluded.platform,
    app_version = excluded.app_version, last_active_at = excluded.last_active_at,
    revoked_at = null
  where known.user_id = me;
  if not found then
    raise exception 'This device belongs to another account.';
  end if;
  update public.devices set revoked_at = now()
  where user_id = me and id <> p_device_id and revoked_at is null;
end $$;

-- A phone that gets false signs itself out. So only a row that says so counts.
create function public.is_active_device(p_device_id uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from public.devices
    where id = p_device_id and user_id = private.caller() and revoked_at is not null
  )
$$;

-- Years of messages take a while; the REST service reads its time limit from here.
create function public.delete_own_account() returns void
language plpgsql security definer set search_path = '' set statement_timeout = '5min' as $$
declare
  me uuid := private.caller();
  group_id uuid;
  direct_chats uuid[];
begin
  for group_id in
    select c.id from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where m.user_id = me and c.kind = 'group'
    order by c.id for update of c
  loop
    perform private.leave_group(group_id, me);
  end loop;
  -- Deleted, not removed: other phones have to drop the texts too. What the server
  -- wrote in this person's name, such as "left", has to stay for them.
  update public.messages
  set content = null, ciphertext = null, deleted_at = clock_timestamp()
  where sender_id = me and deleted_at is null and message_type <> 'system';
  -- Groups keep the pictures that they show; what none shows is a leftover.
  insert into private.objects_to_remove
  select bucket_id, name from storage.objects
  where name like me || '/%' and not (bucket_id = 'avatars' and name like '%/group-%')
  on conflict do nothing;
  direct_chats := private.my_chats();
  delete from auth.users where id = me;
  -- The last one out takes the chat along.
  delete from public.conversations
  where id = any (direct_chats) and private.members(id) is null;
end $$;

grant execute on function
  public.claim_active_device, public.is_active_device, public.delete_own_account
to authenticated;
