-- The hosted sign-in service knows its rows by an instance of zeros: others it can't read.
update auth.users set instance_id = '00000000-0000-0000-0000-000000000000';
update auth.refresh_tokens set instance_id = '00000000-0000-0000-0000-000000000000';

-- Changes a refresh token for a new one. A phone that never got the answer asks
-- again with the old token and gets the same new one; up to four accounts on a
-- phone also refresh side by side, so an old token stays good for some seconds.
-- After that it is a stolen one, and the whole session ends.
drop function local.renew_session;
create function local.renew_session(given text, fresh text, reuse_seconds integer)
returns table (token text, session_id uuid, refusal text) language plpgsql as $$
declare
  old auth.refresh_tokens;
  active auth.refresh_tokens;
begin
  select t.* into old from auth.refresh_tokens t
  where t.token = given and t.instance_id = '00000000-0000-0000-0000-000000000000';
  if not found then
    return query select null, null::uuid, 'refresh_token_not_found';
    return;
  end if;
  if old.revoked then
    select t.* into active from auth.refresh_tokens t
    where t.session_id = old.session_id and not t.revoked
    order by t.id desc limit 1;
    if active.parent = given then
      return query select active.token::text, active.session_id, null;
      return;
    end if;
    if old.updated_at < now() - make_interval(secs => reuse_seconds) then
      update auth.refresh_tokens t set revoked = true
      where t.session_id = old.session_id;
      return query select null, null::uuid, 'refresh_token_already_used';
      return;
    end if;
  end if;
  update auth.refresh_tokens t set revoked = true, updated_at = now()
  where t.id = old.id;
  update auth.sessions s set refreshed_at = now() where s.id = old.session_id;
  insert into auth.refresh_tokens
    (instance_id, token, user_id, session_id, parent, revoked, created_at, updated_at)
  values (
    old.instance_id, fresh, old.user_id, old.session_id, given, false, now(), now()
  );
  return query select fresh, old.session_id, null;
end $$;
-- In data of before nothing new is open to anybody by itself.
grant execute on function local.renew_session to supabase_auth_admin;
