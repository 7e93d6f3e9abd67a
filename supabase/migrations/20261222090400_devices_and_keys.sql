-- Devices with their identity keys, and the chat keys sealed for them. The server
-- hands keys out; it can open none.

create table public.devices (
  id uuid primary key,
  user_id uuid not null references private.profiles on delete cascade,
  device_name text,
  platform text,
  app_version text,
  last_active_at timestamptz default now(),
  created_at timestamptz not null default now(),
  revoked_at timestamptz,
  auth_session_id text,
  identity_signing_public_key text,
  identity_kx_public_key text,
  identity_kx_signature text
);
alter table public.devices enable row level security;
create index devices_by_user on public.devices (user_id);

-- What get_device_identities answers from. Phones refuse a chat key whose maker
-- is unknown, so rows outlive their device and account.
create table private.device_keys (
  device_id uuid primary key,
  user_id uuid not null,
  platform text,
  identity_signing_public_key text,
  identity_kx_public_key text,
  identity_kx_signature text
);
alter table private.device_keys enable row level security;

create function private.chat_partners() returns setof uuid
language sql stable security definer set search_path = '' as $$
  select distinct user_id from public.conversation_members
  where conversation_id = any (private.my_chats())
$$;
grant execute on function private.chat_partners to authenticated;

create policy "own devices" on public.devices to authenticated
  using (user_id = (select auth.uid()));
create policy "devices of chat partners" on public.devices
  for select to authenticated
  using (
    revoked_at is null and identity_kx_public_key is not null
    and user_id in (select private.chat_partners())
  );
grant select,
  insert (id, user_id, device_name, platform, app_version, last_active_at, auth_session_id),
  update (id, user_id, device_name, platform, app_version, last_active_at, auth_session_id, revoked_at)
  on public.devices to authenticated;

create function private.keep_device() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into private.device_keys as known values (
    new.id, new.user_id, new.platform, new.identity_signing_public_key,
    new.identity_kx_public_key, new.identity_kx_signature
  )
  on conflict (device_id) do update set
    platform = excluded.platform,
    identity_signing_public_key = excluded.identity_signing_public_key,
    identity_kx_public_key = excluded.identity_kx_public_key,
    identity_kx_signature = excluded.identity_kx_signature
  where known.user_id = excluded.user_id;
  -- Nobody may take over the keys that a former owner's chats are checked with.
  if not found then
    raise insufficient_privilege using message = 'This device belongs to another account.';
  end if;
  return null;
end $$;
create trigger keep_new_device after insert on public.devices
  for each row execute function private.keep_device();
create trigger keep_device after update on public.devices
  for each row when (
    (old.id, old.platform, old.identity_signing_public_key, old.identity_kx_public_key,
     old.identity_kx_signature)
    is distinct from
    (new.id, new.platform, new.identity_signing_public_key, new.identity_kx_public_key,
     new.identity_kx_signature)
  )
  execute function private.keep_device();

-- Only claiming the account brings a revoked phone back.
create function private.keep_revoked() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.revoked_at := old.revoked_at;
  return new;
end $$;
create trigger keep_revoked before update on public.devices
  for each row when (old.revoked_at is not null and current_user = 'authenticated')
  execute function private.keep_revoked();

create function private.end_revoked_session() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from auth.sessions
  where id::text = new.auth_session_id and user_id = new.user_id;
  perform private.announce(
    array[new.user_id], 'device_revoked', jsonb_build_object('device_id', new.id));
  return null;
end $$;
-- A claim revokes in its own way: the other phones learn of it from the new one.
create trigger end_revoked_session after update on public.devices
  for each row when (
    old.revoked_at is null and new.revoked_at is not null
    and current_user = 'authenticated'
  )
  execute function private.end_revoked_session();

create function public.register_device_identity_keys(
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

create function public.get_device_identities(target_devices uuid[])
returns table (
  device_id uuid, user_id uuid, platform text, identity_signing_public_key text,
  identity_kx_public_key text, identity_kx_signature text
)
language sql stable security definer set search_path = '' as $$
  select k.* from private.device_keys k
  where k.device_id = any (target_devices) and private.caller() is not null
$$;

create table public.safety_number_verifications (
  verifier_user_id uuid not null default auth.uid()
    references auth.users on delete cascade,
  -- No foreign key: with one, devices and profiles would have a second relation.
  target_device_id uuid not null,
  verified_fingerprint text not null,
  primary key (verifier_user_id, target_device_id)
);
alter table public.safety_number_verifications enable row level security;
create policy "own verifications" on public.safety_number_verifications to authenticated
  using (verifier_user_id = (select auth.uid()));
grant select, insert, update, delete
  on public.safety_number_verifications to authenticated;

-- One sealed copy of a chat's key for each device and epoch.
create table public.conversation_session_keys (
  conversation_id uuid not null references public.conversations on delete cascade,
  key_epoch integer not null check (key_epoch >= 1),
  device_id uuid not null references public.devices on delete cascade,
  wrapped_key text not null,
  signature text,
  -- Outlives the device that made the copy.
  created_by_device_id uuid,
  created_at timestamptz not null default now(),
  primary key (conversation_id, key_epoch, device_id)
);
alter table public.conversation_session_keys enable row level security;
create index conversation_session_keys_by_device
  on public.conversation_session_keys (device_id);
create policy "copies for own devices" on public.conversation_session_keys
  for select to authenticated
  using (exists (
    select from public.devices where id = device_id and user_id = (select auth.uid())
  ));
grant select on public.conversation_session_keys to authenticated;

create function private.announce_session_key() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.announce(
    array[d.user_id], 'session_key',
    jsonb_build_object(
      'conversation_id', new.conversation_id, 'device_id', new.device_id))
  from public.devices d where d.id = new.device_id;
  return null;
end $$;
create trigger announce_session_key after insert on public.conversation_session_keys
  for each row execute function private.announce_session_key();

-- Encryption and epochs only go up, and only to a key that somebody holds.
create function private.keep_encryption() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.encryption_version := greatest(old.encryption_version, new.encryption_version);
  new.current_epoch := greatest(old.current_epoch, new.current_epoch);
  if (new.encryption_version, new.current_epoch)
     is distinct from (old.encryption_version, old.current_epoch)
    and not exists (
      select from public.conversation_session_keys
      where conversation_id = new.id and key_epoch = new.current_epoch
    )
  then
    raise exception 'Nobody has the key for this step of the chat yet.';
  end if;
  return new;
end $$;
create trigger keep_encryption before update of encryption_version, current_epoch
  on public.conversations
  for each row execute function private.keep_encryption();

create function private.require_member(conversation uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not private.is_member(conversation, private.caller()) then
    raise exception 'You are not in this chat.';
  end if;
end $$;

-- Keys go to live devices of current members, and come from such a device.
create function private.member_devices(conversation uuid) returns setof public.devices
language sql stable security definer set search_path = '' as $$
  select d.*
  from public.conversation_members m join public.devices d using (user_id)
  where m.conversation_id = conversation and d.revoked_at is null
$$;

create function private.require_own_device(conversation uuid, device uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_member(conversation);
  if not exists (
    select from private.member_devices(conversation)
    where id = device and user_id = auth.uid()
  ) then
    raise exception 'This device is not registered for your account.';
  end if;
end $$;

create function public.list_conversation_member_devices(target_conversation uuid)
returns table (
  device_id uuid, user_id uuid, platform text, identity_signing_public_key text,
  identity_kx_public_key text, identity_kx_signature text
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_member(target_conversation);
  return query
    select d.id, d.user_id, d.platform, d.identity_signing_public_key,
           d.identity_kx_public_key, d.identity_kx_signature
    from private.member_devices(target_conversation) d
    where d.identity_kx_public_key is not null;
end $$;

-- For each encrypted chat a mark that changes when a device comes, goes, shows other
-- keys, or gets or loses the chat's present key. A phone that knows the mark has
-- nothing to do in the chat, so one request tells it where to look.
create function public.list_device_marks()
returns table (conversation_id uuid, mark text)
language sql stable security definer set search_path = '' as $$
  select c.id, md5(string_agg(
    row(d.id, d.platform, d.identity_signing_public_key, d.identity_kx_public_key,
        d.identity_kx_signature, k.device_id is not null)::text,
    '' order by d.id))
  from public.conversation_members mine
  join public.conversations c on c.id = mine.conversation_id
  cross join private.member_devices(c.id) d
  left join public.conversation_session_keys k
    on k.conversation_id = c.id and k.key_epoch = c.current_epoch and k.device_id = d.id
  where mine.user_id = private.caller() and c.encryption_version > 0
    and d.identity_kx_public_key is not null
  group by c.id
$$;

create function public.store_conversation_session_keys(
  target_conversation uuid, target_epoch integer, calling_device uuid, keys jsonb
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_own_device(target_conversation, calling_device);
  -- Of two phones that begin an epoch at once, one has to lose.
  perform from public.conversations where id = target_conversation for update;
  if exists (
    select from public.conversation_session_keys
    where conversation_id = target_conversation and key_epoch = target_epoch
  ) then
    raise exception 'This key epoch already exists.';
  end if;
  insert into public.conversation_session_keys (
    conversation_id, key_epoch, device_id, wrapped_key, signature, created_by_device_id
  )
  select target_conversation, target_epoch, d.id, k.wrapped_key, k.signature, calling_device
  from jsonb_to_recordset(keys) k (device_id uuid, wrapped_key text, signature text)
  join private.member_devices(target_conversation) d on d.id = k.device_id;
  if not found then
    raise exception 'None of these devices is in the chat any more.';
  end if;
end $$;

create function public.add_conversation_device_key(
  target_conversation uuid, target_epoch integer, calling_device uuid,
  target_device uuid, target_wrapped_key text, target_signature text default null
) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_own_device(target_conversation, calling_device);
  if not exists (
    select from private.member_devices(target_conversation) where id = target_device
  ) then
    raise exception 'This device is not in the chat any more.';
  end if;
  insert into public.conversation_session_keys (
    conversation_id, key_epoch, device_id, wrapped_key, signature, created_by_device_id
  )
  values (
    target_conversation, target_epoch, target_device, target_wrapped_key,
    target_signature, calling_device
  )
  on conflict do nothing;
  return found;
end $$;

create function public.request_conversation_keys(
  target_conversation uuid, target_epoch integer
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  holders uuid[];
begin
  perform private.require_member(target_conversation);
  holders := private.members(target_conversation);
  -- Another device of one's own may have the key; the only one has not.
  if (select count(*) from public.devices where user_id = me and revoked_at is null) < 2
  then
    holders := array_remove(holders, me);
  end if;
  perform private.announce(holders, 'key_request', jsonb_build_object(
    'conversation_id', target_conversation, 'user_id', me));
end $$;

create function public.advance_conversation_epoch(
  target_conversation uuid, new_epoch integer
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_member(target_conversation);
  update public.conversations set current_epoch = new_epoch
  where id = target_conversation and current_epoch < new_epoch;
end $$;

grant execute on function
  public.register_device_identity_keys, public.get_device_identities,
  public.list_conversation_member_devices, public.list_device_marks,
  public.store_conversation_session_keys,
  public.add_conversation_device_key, public.request_conversation_keys,
  public.advance_conversation_epoch
to authenticated;

-- A browser that asks to be signed in files the code and the public key that it
-- shows. The session lies here, sealed for that key, until the browser fetches it.
create table private.web_links (
  code text primary key,
  web_public_key text not null,
  sealed_session text,
  expires_at timestamptz not null default now() + interval '2 minutes'
);
alter table private.web_links enable row level security;

-- These are for the server function `web-link`.
create function public.file_web_link(link_code text, web_key text) returns void
language sql security definer set search_path = '' as $$
  insert into private.web_links (code, web_public_key) values (link_code, web_key)
  on conflict do nothing
$$;

-- Null when no browser waits with this code and key. The sign-in service has no call
-- that opens a session for somebody who signs in by phone; it renews one from such
-- rows.
create function public.open_web_session(link_code text, web_key text, account uuid)
returns text
language plpgsql security definer set search_path = '' as $$
declare
  new_session uuid := gen_random_uuid();
  new_token text := encode(extensions.gen_random_bytes(24), 'hex');
begin
  if not exists (
    select from private.web_links
    where code = link_code and web_public_key = web_key
      and sealed_session is null and expires_at > now()
  ) then
    return null;
  end if;
  insert into auth.sessions (id, user_id, created_at, updated_at, aal)
  values (new_session, account, now(), now(), 'aal1');
  insert into auth.refresh_tokens
    (token, user_id, session_id, revoked, created_at, updated_at)
  values (new_token, account, new_session, false, now(), now());
  return new_token;
end $$;

create function public.keep_web_session(link_code text, session text) returns void
language sql security definer set search_path = '' as $$
  update private.web_links set sealed_session = session where code = link_code
$$;

create function public.take_web_session(link_code text) returns text
language sql security definer set search_path = '' as $$
  delete from private.web_links
  where code = link_code and sealed_session is not null and expires_at > now()
  returning sealed_session
$$;

grant execute on function
  public.file_web_link, public.open_web_session, public.keep_web_session,
  public.take_web_session
to service_role;
