-- The sign-in service renews only what looks like its own: it knows rows by an instance
-- of zeros, and its refresh tokens are twelve letters and digits.
create or replace function public.open_web_session(
  link_code text, web_key text, account uuid
) returns text
language plpgsql security definer set search_path = '' as $$
declare
  new_session uuid := gen_random_uuid();
  new_token text := (
    select string_agg(substr('abcdefghijklmnopqrstuvwxyz234567', 1 + get_byte(random, place) % 32, 1), '')
    from extensions.gen_random_bytes(12) random, generate_series(0, 11) place
  );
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
    (instance_id, token, user_id, session_id, revoked, created_at, updated_at)
  values (
    '00000000-0000-0000-0000-000000000000', new_token, account, new_session, false,
    now(), now()
  );
  return new_token;
end $$;
