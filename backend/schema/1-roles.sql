-- Roles, schemas and default rights as a hosted project has them.
create role anon nologin noinherit;
create role authenticated nologin noinherit;
create role service_role nologin noinherit bypassrls;
create role authenticator noinherit;
grant anon, authenticated, service_role to authenticator;
create role supabase_auth_admin noinherit createrole;
create role supabase_storage_admin noinherit createrole;

create schema extensions;
grant usage on schema extensions to public;
create extension pgcrypto with schema extensions;

grant usage on schema public to anon, authenticated, service_role;
alter default privileges in schema public
  grant all on tables to anon, authenticated, service_role;
alter default privileges in schema public
  grant all on functions to anon, authenticated, service_role;
alter default privileges in schema public
  grant all on sequences to anon, authenticated, service_role;

-- Settings that jobs read; a hosted project keeps them encrypted.
create schema vault;
create table vault.secrets (
  id uuid primary key default gen_random_uuid(),
  name text unique,
  description text not null default '',
  secret text not null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create view vault.decrypted_secrets as
  select *, secret as decrypted_secret from vault.secrets;
create function vault.create_secret(
  new_secret text, new_name text default null, new_description text default ''
) returns uuid language sql as $$
  insert into vault.secrets (secret, name, description)
  values (new_secret, new_name, new_description) returning id
$$;

-- Schedules run from the program; see jobs.ts.
create schema if not exists local;

-- Whoever asks for one row and gets none or several gets an error, and nothing
-- of what the statement wrote stays.
create function local.expect_one(number_of_rows bigint) returns void
language plpgsql as $$
begin
  if number_of_rows = 1 then return; end if;
  raise sqlstate 'PGRST' using
    message = json_build_object(
      'code', 'PGRST116',
      'message', 'Cannot coerce the result to a single JSON object',
      'details', format('The result contains %s rows', number_of_rows),
      'hint', null)::text,
    detail = '{"status": 406, "headers": {}}';
end $$;
grant usage on schema local to anon, authenticated, service_role;
