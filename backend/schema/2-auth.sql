-- What the sign-in service keeps, in the hosted service's tables.
create schema auth authorization supabase_auth_admin;
grant usage on schema auth to anon, authenticated, service_role;

create function auth.jwt() returns jsonb language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb
$$;
create function auth.uid() returns uuid language sql stable as $$
  select (nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'sub')::uuid
$$;
create function auth.role() returns text language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'role'
$$;
create function auth.email() returns text language sql stable as $$
  select nullif(current_setting('request.jwt.claims', true), '')::jsonb ->> 'email'
$$;

set local role supabase_auth_admin;

create table auth.users (
  instance_id uuid,
  id uuid primary key,
  aud varchar(255),
  role varchar(255),
  email varchar(255),
  encrypted_password varchar(255),
  email_confirmed_at timestamptz,
  invited_at timestamptz,
  confirmation_token varchar(255),
  confirmation_sent_at timestamptz,
  recovery_token varchar(255),
  recovery_sent_at timestamptz,
  email_change_token_new varchar(255),
  email_change varchar(255),
  email_change_sent_at timestamptz,
  last_sign_in_at timestamptz,
  raw_app_meta_data jsonb,
  raw_user_meta_data jsonb,
  is_super_admin boolean,
  created_at timestamptz,
  updated_at timestamptz,
  phone text unique,
  phone_confirmed_at timestamptz,
  phone_change text default '',
  phone_change_token varchar(255) default '',
  phone_change_sent_at timestamptz,
  confirmed_at timestamptz generated always as
    (least(email_confirmed_at, phone_confirmed_at)) stored,
  email_change_token_current varchar(255) default '',
  email_change_confirm_status smallint default 0,
  banned_until timestamptz,
  reauthentication_token varchar(255) default '',
  reauthentication_sent_at timestamptz,
  is_sso_user boolean not null default false,
  deleted_at timestamptz,
  is_anonymous boolean not null default false
);
create unique index users_email_partial_key on auth.users (email)
  where is_sso_user = false;

create table auth.sessions (
  id uuid primary key,
  user_id uuid not null references auth.users on delete cascade,
  created_at timestamptz,
  updated_at timestamptz,
  factor_id uuid,
  aal text,
  not_after timestamptz,
  refreshed_at timestamp,
  user_agent text,
  ip inet,
  tag text
);
create index sessions_user_id_idx on auth.sessions (user_id);

create table auth.refresh_tokens (
  instance_id uuid,
  id bigserial primary key,
  token varchar(255) unique,
  user_id varchar(255),
  revoked boolean,
  created_at timestamptz,
  updated_at timestamptz,
  parent varchar(255),
  session_id uuid references auth.sessions on delete cascade
);
create index refresh_tokens_session_idx on auth.refresh_tokens (session_id);

-- Codes and links that were sent and not yet used: one of each kind a user.
create table auth.one_time_tokens (
  user_id uuid not null references auth.users on delete cascade,
  token_type text not null,
  token_hash text not null,
  relates_to text not null,
  created_at timestamptz not null default now(),
  primary key (user_id, token_type)
);

reset role;

-- Changes a refresh token for a new one. A phone that never got the answer asks
-- again with the old token and gets the same new one; up to four accounts on a
-- phone also refresh side by side, so an old token stays good for some seconds.
-- After that it is a stolen one, and the whole session ends.
create function local.renew_session(given text, fresh text, reuse_seconds integer)
returns table (token text, session_id uuid, refusal text) language plpgsql as $$
declare
  old auth.refresh_tokens;
  active auth.refresh_tokens;
begin
  -- The hosted service knows its rows by an instance of zeros: others it can't read.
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
grant usage on schema local to supabase_auth_admin;
grant execute on function local.renew_session to supabase_auth_admin;

-- The program closes what a session that has ended still listens to; see realtime.ts.
create function local.note_ended_session() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform pg_notify('ended_sessions', '');
  return null;
end $$;
create trigger note_ended_session after delete on auth.sessions
  for each statement execute function local.note_ended_session();
