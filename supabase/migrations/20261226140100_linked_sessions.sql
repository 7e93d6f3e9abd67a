-- Sessions of browsers that a phone has let in: nobody confirmed a code or password.
create table private.linked_sessions (
  session_id uuid primary key references auth.sessions on delete cascade
);
alter table private.linked_sessions enable row level security;

-- The phone knows the browser's device by its session.
drop function public.open_web_session;
create function public.open_web_session(link_code text, web_key text, account uuid)
returns table (auth_session_id uuid, refresh_token text)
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
    return;
  end if;
  insert into auth.sessions (id, user_id, created_at, updated_at, aal)
  values (new_session, account, now(), now(), 'aal1');
  insert into private.linked_sessions values (new_session);
  insert into auth.refresh_tokens
    (instance_id, token, user_id, session_id, revoked, created_at, updated_at)
  values (
    '00000000-0000-0000-0000-000000000000', new_token, account, new_session, false,
    now(), now()
  );
  return query select new_session, new_token;
end $$;
grant execute on function public.open_web_session to service_role;
