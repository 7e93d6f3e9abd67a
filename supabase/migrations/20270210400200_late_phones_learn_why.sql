-- A phone that was off when its sign-in ended has an expired token by then, with which
-- nothing says why. It may lie in a drawer for weeks.
alter table private.ended_sessions
  add column user_id uuid references auth.users on delete cascade;
create index ended_sessions_by_user on private.ended_sessions (user_id);
create index ended_sessions_by_time on private.ended_sessions (ended_at);

create or replace function private.end_sessions(ending uuid[], why text) returns void
language sql security definer set search_path = '' as $$
  delete from private.ended_sessions where ended_at < now() - interval '90 days';
  insert into private.ended_sessions (session_id, reason, user_id)
  select id, why, user_id from auth.sessions where id = any (ending)
  on conflict do nothing;
  delete from auth.sessions where id = any (ending);
$$;

-- Only its own phone knows the session. Of a ban that was lifted it needn't hear.
create function public.why_signed_out(session uuid) returns text
language sql stable security definer set search_path = '' as $$
  select reason from private.ended_sessions
  where session_id = session and (reason <> 'banned' or private.is_banned(user_id))
$$;
grant execute on function public.why_signed_out to anon, authenticated;
