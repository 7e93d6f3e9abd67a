-- Where somebody is, for one chat and until a chosen time. The time also names the
-- sharing: what has ended begins again only with a new one. Whoever leaves the chat or is
-- signed out shares and reads no more, as the row goes with either.
create table public.live_locations (
  conversation_id uuid not null,
  user_id uuid not null,
  session_id uuid not null references auth.sessions on delete cascade,
  -- Null for one that was stopped before it began.
  latitude double precision check (latitude between -90 and 90),
  longitude double precision check (longitude between -180 and 180),
  accuracy_meters double precision check (accuracy_meters between 0 and 1e8),
  expires_at timestamptz not null,
  stopped_at timestamptz,
  updated_at timestamptz not null default now(),
  primary key (conversation_id, user_id),
  foreign key (conversation_id, user_id)
    references public.conversation_members (conversation_id, user_id) on delete cascade,
  -- A phone's clock may be a little ahead.
  check (expires_at < updated_at + interval '8 hours 1 minute')
)
-- A new position finds room beside the last one, and no index has to change.
with (fillfactor = 50);
alter table public.live_locations enable row level security;
create index live_locations_by_user on public.live_locations (user_id);
create index live_locations_by_session on public.live_locations (session_id);

create policy "positions in own chats" on public.live_locations
  for select to authenticated
  using (conversation_id = any ((select private.my_chats())::uuid[]));
grant select (
  conversation_id, user_id, latitude, longitude, expires_at, stopped_at, updated_at
) on public.live_locations to authenticated;

-- False when nothing may be shared there.
create function public.start_location(
  target_conversation uuid, lat double precision, lng double precision,
  accuracy double precision, ends timestamptz
) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  -- A block that comes at the same time waits, and then finds what it has to end.
  perform from public.conversations where id = target_conversation for key share;
  if ends <= now() or not private.is_member(target_conversation, me) or exists (
    select from private.direct_chats d
    join public.blocked_users b
      on b.blocker_id in (d.user_a, d.user_b) and b.blocked_id in (d.user_a, d.user_b)
    where d.conversation_id = target_conversation
  ) then
    return false;
  end if;
  -- Nobody is shared in two places.
  update public.live_locations set stopped_at = now()
  where user_id = me and conversation_id <> target_conversation and stopped_at is null;
  insert into public.live_locations as known (
    conversation_id, user_id, session_id, latitude, longitude, accuracy_meters, expires_at
  )
  values (
    target_conversation, me, (auth.jwt() ->> 'session_id')::uuid, lat, lng, accuracy, ends
  )
  on conflict (conversation_id, user_id) do update set
    session_id = excluded.session_id, latitude = excluded.latitude,
    longitude = excluded.longitude, accuracy_meters = excluded.accuracy_meters,
    expires_at = excluded.expires_at, stopped_at = null, updated_at = now()
  where known.stopped_at is null or known.expires_at <> excluded.expires_at;
  return found;
end $$;

-- False when that sharing has ended. Whatever ends it changes its row, so nothing else has
-- to be asked: many thousands of phones come every few seconds.
create function public.move_location(
  target_conversation uuid, lat double precision, lng double precision,
  accuracy double precision, ends timestamptz
) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  update public.live_locations
  set latitude = lat, longitude = lng, accuracy_meters = accuracy, updated_at = now()
  where conversation_id = target_conversation and user_id = private.caller()
    and expires_at = ends and expires_at > now() and stopped_at is null;
  return found;
end $$;

-- Also one whose beginning is still on its way.
create function public.stop_location(target_conversation uuid, ends timestamptz)
returns void
language sql security definer set search_path = '' as $$
  insert into public.live_locations as known (
    conversation_id, user_id, session_id, expires_at, stopped_at
  )
  select conversation_id, user_id, (auth.jwt() ->> 'session_id')::uuid, ends, now()
  from public.conversation_members
  where conversation_id = target_conversation and user_id = private.caller()
    and ends > now()
  on conflict (conversation_id, user_id) do update set
    expires_at = excluded.expires_at, stopped_at = now(), updated_at = now()
  where known.expires_at = excluded.expires_at or known.stopped_at is not null
    or known.expires_at <= now()
$$;
grant execute on function
  public.start_location, public.move_location, public.stop_location to authenticated;

create function private.end_locations_of_blocked() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  chat uuid := (
    select conversation_id from private.direct_chats
    where user_a = least(new.blocker_id, new.blocked_id)
      and user_b = greatest(new.blocker_id, new.blocked_id)
  );
begin
  perform from public.conversations where id = chat for update;
  delete from public.live_locations where conversation_id = chat;
  return null;
end $$;
create trigger end_locations_of_blocked after insert on public.blocked_users
  for each row execute function private.end_locations_of_blocked();

select cron.schedule('forget old positions', '51 3 * * *', $$
  delete from public.live_locations where expires_at < now() - interval '1 day'
$$);
