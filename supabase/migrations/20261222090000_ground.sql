-- `public` is what phones may ask for: the REST service offers it whole.
-- `private` is the server's own: tables that no phone sees, and helpers.
create schema private;
grant usage on schema private to authenticated;

-- A hosted project opens every new table and function to everybody. Here
-- nothing is open until a migration says so.
alter default privileges in schema public
  revoke all on tables from anon, authenticated;
alter default privileges in schema public
  revoke execute on functions from anon, authenticated;
alter default privileges revoke execute on functions from public;

create schema if not exists extensions;
create extension if not exists pgcrypto with schema extensions;
create extension if not exists pg_trgm with schema extensions;
create extension if not exists pg_net with schema extensions;
create extension if not exists pg_cron;

-- Who asks. Every procedure that phones may call begins with it.
create function private.caller() returns uuid
language plpgsql stable set search_path = '' as $$
begin
  if auth.uid() is null then
    raise exception 'Please sign in first.';
  end if;
  return auth.uid();
end $$;

-- Tells people's phones what happened, each on a channel of their own.
create function private.announce(recipients uuid[], event text, payload jsonb)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform realtime.send(payload, event, 'inbox:' || recipient, true)
  from unnest(recipients) recipient;
end $$;
