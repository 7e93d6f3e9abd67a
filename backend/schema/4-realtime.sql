-- Broadcasts from the database, rights to private channels, and row changes.
create schema realtime;
grant usage on schema realtime to anon, authenticated, service_role;

create function realtime.topic() returns text language sql stable as $$
  select nullif(current_setting('realtime.topic', true), '')::text
$$;

-- A waiting room: the program takes the rows out as soon as they are committed.
create unlogged table realtime.messages (
  position bigint generated always as identity,
  id uuid not null default gen_random_uuid(),
  topic text not null,
  extension text not null,
  payload jsonb,
  event text,
  private boolean default false,
  inserted_at timestamp not null default now(),
  updated_at timestamp not null default now()
);
alter table realtime.messages enable row level security;
grant select, insert on realtime.messages to anon, authenticated, service_role;

-- A notification holds 8000 bytes, so it only says that there is something.
create function realtime.send(
  payload jsonb, event text, topic text, private boolean default true
) returns void language plpgsql as $$
declare
  message_id uuid := gen_random_uuid();
begin
  insert into realtime.messages (id, payload, event, topic, private, extension)
  values (
    message_id,
    case when payload ? 'id' then payload
         else payload || jsonb_build_object('id', message_id) end,
    event, topic, private, 'broadcast');
  perform pg_notify('realtime_messages', '');
end $$;

-- What may this caller read and write in a private channel? The policies on
-- realtime.messages answer for broadcasts and for presence, tried on rows that are taken
-- back at the end.
create function local.channel_access(channel text, claims jsonb) returns jsonb
language plpgsql as $$
declare
  tried text;
  readable text[];
  writable text[] := '{}';
begin
  perform set_config('realtime.topic', channel, true),
          set_config('request.jwt.claims', claims::text, true);
  insert into realtime.messages (topic, extension, private)
  values (channel, 'broadcast', true), (channel, 'presence', true);
  perform set_config('role', claims ->> 'role', true);
  readable := array(select distinct extension from realtime.messages where topic = channel);
  foreach tried in array array['broadcast', 'presence'] loop
    begin
      insert into realtime.messages (topic, extension, private)
      values (channel, tried, true);
      writable := writable || tried;
    exception when insufficient_privilege then null;
    end;
  end loop;
  raise exception using errcode = 'TRIED',
    message = jsonb_build_object('read', readable, 'write', writable);
exception when sqlstate 'TRIED' then
  return sqlerrm::jsonb;
end $$;

-- Changes of tables that somebody follows; see realtime.ts.
create publication supabase_realtime;
create unlogged table local.changes (
  position bigint generated always as identity,
  change jsonb not null
);
create function local.note_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into local.changes (change) values (jsonb_build_object(
    'schema', tg_table_schema,
    'table', tg_table_name,
    'type', tg_op,
    'commit_timestamp', now(),
    'record', case when tg_op <> 'DELETE' then to_jsonb(new) end,
    'old_record', case when tg_op <> 'INSERT' then to_jsonb(old) end));
  perform pg_notify('realtime_changes', '');
  return null;
end $$;
