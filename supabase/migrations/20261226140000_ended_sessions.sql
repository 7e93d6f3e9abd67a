-- An access token is good for an hour, whatever becomes of its session. So each request
-- asks whether the session is still there.

-- Why a session ended, for as long as its tokens may still turn up.
create table private.ended_sessions (
  session_id uuid primary key,
  reason text not null check (reason in ('replaced', 'removed')),
  ended_at timestamptz not null default now()
);
alter table private.ended_sessions enable row level security;

create function private.has_session() returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from auth.sessions where id = (auth.jwt() ->> 'session_id')::uuid
  )
$$;

-- A phone takes the answer for that to an expired token: what waits to be sent waits on.
create function private.refuse_ended_session() returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if auth.uid() is null or private.has_session()
    -- By this one a phone makes sure that it is out.
    or current_setting('request.path', true) = '/rpc/is_active_device'
  then
    return;
  end if;
  raise sqlstate 'PGRST' using
    message = jsonb_build_object(
      'code', 'PT401', 'message', 'This sign-in has ended.', 'hint', null,
      'details', (
        select reason from private.ended_sessions
        where session_id = (auth.jwt() ->> 'session_id')::uuid
      ))::text,
    detail = '{"status": 401, "headers": {}}';
end $$;

grant usage on schema private to anon, service_role;
grant execute on function private.has_session to authenticated;
grant execute on function private.refuse_ended_session
  to anon, authenticated, service_role;
alter role authenticator set pgrst.db_pre_request = 'private.refuse_ended_session';
notify pgrst, 'reload config';

-- Files, channels and changes of rows don't pass the REST service. Where a phone finds no
-- file, it takes it for lost: so here too it has to hear of a failure.
create function private.require_session() returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  if private.has_session() then return true; end if;
  raise sqlstate 'PT401' using message = 'This sign-in has ended.';
end $$;
grant execute on function private.require_session to authenticated;
create policy "only while signed in" on storage.objects as restrictive to authenticated
  using ((select private.require_session()));
create policy "only while signed in" on realtime.messages as restrictive to authenticated
  using ((select private.has_session()));
do $$
declare
  followed regclass;
begin
  for followed in
    select format('%I.%I', schemaname, tablename) from pg_publication_tables
    where pubname = 'supabase_realtime'
  loop
    execute format(
      'create policy "only while signed in" on %s as restrictive to authenticated '
      'using ((select private.has_session()))', followed);
  end loop;
end $$;
