-- An account is in use on one phone, and on the browsers that it lets in.

create function private.end_sessions(ending uuid[], why text) returns void
language sql security definer set search_path = '' as $$
  delete from private.ended_sessions where ended_at < now() - interval '1 day';
  insert into private.ended_sessions (session_id, reason)
  select session_id, why from unnest(ending) session_id
  on conflict do nothing;
  delete from auth.sessions where id = any (ending);
$$;

create function private.is_linked(session text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.linked_sessions where session_id::text = session)
$$;

-- A device names the session that it has: by that it stays signed in when another one is
-- removed. So nobody names a session for others, and no linked browser takes the phone's
-- place.
create function private.name_own_session() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.auth_session_id := auth.jwt() ->> 'session_id';
  if tg_op = 'INSERT' or new.auth_session_id = old.auth_session_id then
    return new;
  end if;
  if private.is_linked(new.auth_session_id) and not private.is_linked(old.auth_session_id)
    and exists (select from auth.sessions where id::text = old.auth_session_id)
  then
    raise insufficient_privilege using message = 'This device has a session of its own.';
  end if;
  -- The phone is the same, and so is its push token.
  update public.device_push_tokens set session_id = new.auth_session_id::uuid
  where user_id = new.user_id and session_id::text = old.auth_session_id;
  return new;
end $$;
create trigger name_own_session before insert or update of auth_session_id
  on public.devices
  for each row execute function private.name_own_session();

create or replace function private.end_revoked_session() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Also those that no device names: a removed one may have signed in again since.
  perform private.end_sessions(array(
    select id from auth.sessions s
    where user_id = new.user_id
      and (id::text = new.auth_session_id or id::text <> auth.jwt() ->> 'session_id')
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

-- Ends all other sessions, and tells the phones that they belonged to.
create or replace function public.claim_active_device(
  p_device_id uuid, p_device_name text, p_platform text, p_app_version text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  my_session uuid := (auth.jwt() ->> 'session_id')::uuid;
begin
  -- Of two phones that claim at once, the later finds its session ended.
  perform from private.profiles where id = me for no key update;
  perform private.require_session();
  if private.is_linked(my_session::text) then
    raise exception 'Only a phone can take over the account.';
  end if;

  insert into public.devices as known (
    id, user_id, device_name, platform, app_version, last_active_at, auth_session_id
  )
  values (
    p_device_id, me, p_device_name, p_platform, p_app_version, now(), my_session
  )
  on conflict (id) do update set
    device_name = excluded.device_name, platform = excluded.platform,
    app_version = excluded.app_version, last_active_at = excluded.last_active_at,
    auth_session_id = excluded.auth_session_id, revoked_at = null
  where known.user_id = me;
  if not found then
    raise exception 'This device belongs to another account.';
  end if;
  update public.devices set revoked_at = now()
  where user_id = me and id <> p_device_id and revoked_at is null;

  insert into private.pending_pushes (due_at, pushes)
  select now(), jsonb_agg(jsonb_build_object(
    'to', token, 'data', jsonb_strip_nulls(jsonb_build_object(
      'kind', 'login_alert', 'recipientId', me, 'deviceName', left(p_device_name, 100)
    ))))
  from public.device_push_tokens
  where user_id = me and session_id <> my_session
  having count(*) > 0;
  if found then
    perform private.run_server_function('overdue-pushes');
  end if;
  perform private.end_sessions(
    array(select id from auth.sessions where user_id = me and id <> my_session),
    'replaced');
end $$;
