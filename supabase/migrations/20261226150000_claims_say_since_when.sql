-- Chats take a key that the account's other devices don't have. The phone that claims the
-- account hears by the server's clock since when they are out; null if there were none.
drop function public.claim_active_device;
create function public.claim_active_device(
  p_device_id uuid, p_device_name text, p_platform text, p_app_version text default null
) returns timestamptz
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
  -- The same for a phone that lost the answer and asks again.
  return (
    select max(least(revoked_at, now())) from public.devices
    where user_id = me and id <> p_device_id
  );
end $$;
grant execute on function public.claim_active_device to authenticated;
