-- Whoever sat at somebody's computer could leave texts there that go out in the owner's
-- name long after it was removed.

-- That of the device on which it was written or changed last. Null for those of before.
alter table public.scheduled_messages add column session_id uuid;

create function private.name_scheduling_session() returns trigger
language plpgsql set search_path = '' as $$
begin
  perform private.require_session();
  new.session_id := (auth.jwt() ->> 'session_id')::uuid;
  return new;
end $$;
create trigger name_scheduling_session before insert or update
  on public.scheduled_messages
  for each row when (current_user = 'authenticated')
  execute function private.name_scheduling_session();

-- As before, and what a removed device has planned fails. Nobody who signs out or takes a
-- new phone removes one. Whatever schedules holds the writer's profile by now: a text of the
-- very moment of the removal fails with the others, or is refused.
create or replace function private.end_revoked_session() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  my_session text := auth.jwt() ->> 'session_id';
  ending uuid[];
begin
  perform from private.profiles where id = new.user_id for no key update;
  -- A session may have registered several devices, and would stay by the others.
  update public.devices set revoked_at = now()
  where user_id = new.user_id and revoked_at is null
    and auth_session_id = new.auth_session_id and auth_session_id <> my_session;
  -- Also those that no device names: a removed one may have signed in again since.
  ending := array(
    select id from auth.sessions s
    where user_id = new.user_id
      and (id::text = new.auth_session_id or id::text <> my_session)
      and not exists (
        select from public.devices d
        where d.user_id = new.user_id and d.revoked_at is null
          and d.auth_session_id = s.id::text
      )
  );
  perform private.end_sessions(ending, 'removed');
  update public.scheduled_messages set
    state = 'failed', updated_at = clock_timestamp(),
    failure_reason = 'The device that scheduled this was removed.'
  where sender_id = new.user_id and state = 'pending' and session_id::text <> my_session
    -- It may have signed out before.
    and (session_id = any (ending) or session_id::text = new.auth_session_id);
  perform private.announce(
    array[new.user_id], 'device_revoked', jsonb_build_object('device_id', new.id));
  return null;
end $$;
