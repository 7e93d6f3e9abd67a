-- Whoever deletes the account has just confirmed a code or password, so their phone claims
-- it at the same moment. Both begin with the profile: else each may wait for the other.
create or replace function public.delete_own_account() returns void
language plpgsql security definer set search_path = '' set statement_timeout = '5min' as $$
declare
  me uuid := private.caller();
begin
  perform from private.profiles where id = me for no key update;
  if (auth.jwt() ->> 'session_id')::uuid in (select private.fresh_sessions(me)) then
    perform private.end_account();
  else
    raise exception 'Please confirm this with a new code or your password.';
  end if;
end $$;
