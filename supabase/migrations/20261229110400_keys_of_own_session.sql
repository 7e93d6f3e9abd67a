-- A linked computer must neither put its keys or name in the place of another device's,
-- nor stay when it is removed.

create or replace function private.name_own_session() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.auth_session_id := auth.jwt() ->> 'session_id';
  if tg_op = 'INSERT' or new.auth_session_id = old.auth_session_id then
    return new;
  end if;
  if private.is_linked(new.auth_session_id) then
    raise insufficient_privilege using message = 'This device has a session of its own.';
  end if;
  -- The phone is the same, and so is its push token.
  update public.device_push_tokens set session_id = new.auth_session_id::uuid
  where user_id = new.user_id and session_id::text = old.auth_session_id;
  return new;
end $$;
-- Whoever describes a device has it. Everybody may remove one.
drop trigger name_own_session on public.devices;
create trigger name_own_session before insert or update of
  id, user_id, device_name, platform, app_version, last_active_at, auth_session_id
  on public.devices
  for each row execute function private.name_own_session();

create or replace function public.register_device_identity_keys(
  target_device uuid, signing_public_key text, kx_public_key text,
  kx_signature text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  device public.devices;
begin
  select * into device from public.devices
  where id = target_device and user_id = private.caller() for update;
  if not found then
    raise exception 'This device is not registered for your account.';
  end if;
  -- Phones call this at every start.
  if (device.identity_signing_public_key, device.identity_kx_public_key,
      device.identity_kx_signature)
     is not distinct from (signing_public_key, kx_public_key, kx_signature) then
    return;
  end if;
  if device.auth_session_id is distinct from auth.jwt() ->> 'session_id' then
    raise insufficient_privilege using message = 'This device has a session of its own.';
  end if;
  update public.devices set
    identity_signing_public_key = signing_public_key,
    identity_kx_public_key = kx_public_key,
    identity_kx_signature = kx_signature
  where id = target_device;
  -- Copies for the former key can't be opened any more; without them, other
  -- phones make new ones.
  if device.identity_kx_public_key <> kx_public_key then
    delete from public.conversation_session_keys where device_id = target_device;
  end if;
  -- What it signed with the former key is believed by nobody any more.
  if device.identity_signing_public_key <> signing_public_key then
    delete from public.conversation_session_keys
    where created_by_device_id = target_device;
  end if;
end $$;

create or replace function private.end_revoked_session() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  my_session text := auth.jwt() ->> 'session_id';
begin
  -- A session may have registered several devices, and would stay by the others.
  update public.devices set revoked_at = now()
  where user_id = new.user_id and revoked_at is null
    and auth_session_id = new.auth_session_id and auth_session_id <> my_session;
  -- Also those that no device names: a removed one may have signed in again since.
  perform private.end_sessions(array(
    select id from auth.sessions s
    where user_id = new.user_id
      and (id::text = new.auth_session_id or id::text <> my_session)
      and not exists (
        select from public.devices d
        where d.user_id = new.user_id and d.revoked_at is null
          and d.auth_session_id = s.id::text
      )
  ), 'removed');
  perform private.announce(
    array[new.user_id], 'device_revoked', jsonb_build_object('device_id', new.id));
  return null;
end $$;
