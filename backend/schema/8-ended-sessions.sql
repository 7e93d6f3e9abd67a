-- The program closes what a session that has ended still listens to; see realtime.ts.
create function local.note_ended_session() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform pg_notify('ended_sessions', '');
  return null;
end $$;
create trigger note_ended_session after delete on auth.sessions
  for each statement execute function local.note_ended_session();
