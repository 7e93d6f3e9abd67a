-- What happens to somebody whom an administrator bans. The sign-in service keeps until when,
-- and refuses them. A ban that is lifted leaves them their chats, and what they had
-- scheduled for later.

create function private.is_banned(person uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from auth.users where id = person and banned_until > now())
$$;

alter table private.ended_sessions drop constraint ended_sessions_reason_check;
alter table private.ended_sessions add constraint ended_sessions_reason_check
  check (reason in ('replaced', 'removed', 'banned'));

-- A sign-in that was under way during the ban may leave a session behind. It opens nothing.
create or replace function private.has_session() returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from auth.sessions where id = (auth.jwt() ->> 'session_id')::uuid
  ) and not private.is_banned(auth.uid())
$$;

-- The same for a status that waited for the ban to be written.
create function private.refuse_banned_author() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if private.is_banned(new.author_id) then
    raise exception 'This sign-in has ended.';
  end if;
  return new;
end $$;
create trigger refuse_banned_author before insert on public.statuses
  for each row execute function private.refuse_banned_author();

-- As before, but texts that are due during a ban fail, and say why.
create or replace function private.is_being_sent(sender uuid, client_message uuid)
returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (
    select from public.scheduled_messages
    where sender_id = sender and client_message_id = client_message and state = 'sending'
  ) then
    return false;
  end if;
  if private.is_banned(sender) then
    raise insufficient_privilege using
      message = 'Your account was banned when this was due.';
  end if;
  return true;
end $$;

-- As before, and nobody who is banned stays in a call.
create or replace function private.is_welcome(room private.call_rooms, person uuid)
returns boolean
language sql stable security definer set search_path = '' as $$
  select not private.is_banned(person) and (
    private.is_member(room.conversation_id, person) or not exists (
      select from private.departures
      where user_id = person and conversation_id = room.conversation_id
        and rung_for is distinct from room.id
    )
  )
$$;

-- The server doesn't know which calls are under way, only for whom it has rung. Phones heed
-- the end of the call that they are in, and no other.
create function private.end_calls_of(person uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  -- Phones that sleep ring until a push says otherwise.
  insert into private.pending_pushes (due_at, pushes)
  select now(), pushes
  from public.call_invitations i
  cross join private.push_to_callee(person, i.callee_id, jsonb_build_object(
    'kind', 'call_cancel', 'conversationId', i.conversation_id, 'invitationId', i.id
  ), 60) pushes
  where i.caller_id = person and i.expires_at > now() and pushes <> '[]';
  if found then
    perform private.run_server_function('overdue-pushes');
  end if;
  delete from public.call_invitations
  where person in (caller_id, callee_id) and expires_at > now();

  perform realtime.send(
    jsonb_build_object('kind', 'end', 'callId', call_id, 'from', other),
    'call', 'call:' || hearer, true)
  from (
    select call_id, caller_id, callee_id from private.rings
    where person in (caller_id, callee_id) order by rung_at desc limit 100
  ) recent
  cross join lateral (
    values (caller_id, callee_id), (callee_id, caller_id)
  ) ends (hearer, other);
  -- The others' phones ask who is out. In calls by a link they do so twice a minute.
  perform realtime.send('{}', 'departure', 'room:' || room.id, true)
  from private.call_rooms room
  join public.conversation_members m on m.conversation_id = room.conversation_id
  where m.user_id = person and room.ends_at > now();
end $$;

-- Nobody can remove the owner of a group, or take it over. So where only banned people
-- lead one, whoever would inherit it becomes an admin. The owner stays its owner, as a
-- ban can be lifted.
create function private.help_groups_of(person uuid) returns void
language sql security definer set search_path = '' as $$
  update public.conversation_members m set role = 'admin'
  from (
    select distinct on (conversation_id) conversation_id, user_id
    from public.conversation_members
    where conversation_id in (
      select conversation_id from public.conversation_members
      where user_id = person and role <> 'member'
    ) and not private.is_banned(user_id)
    order by conversation_id, role = 'member', joined_at, user_id
  ) heir
  where m.conversation_id = heir.conversation_id and m.user_id = heir.user_id
    and m.role = 'member'
$$;

create function public.admin_ban_user(target uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_admin();
  if target = auth.uid() then
    raise exception 'You can''t ban yourself.';
  end if;
  if exists (select from private.app_admins where user_id = target) then
    raise exception 'Administrators can''t be banned.';
  end if;
  -- Whoever claims the account or deletes it at this moment begins with it, too.
  perform from private.profiles where id = target for no key update;
  if not found then
    raise exception 'This account doesn''t exist any more.';
  end if;
  -- The hosted sign-in service can't read `infinity`.
  update auth.users set banned_until = '2999-12-31' where id = target;
  -- Push tokens and live locations go with them.
  perform private.end_sessions(
    array(select id from auth.sessions where user_id = target), 'banned');
  update public.devices set revoked_at = now()
  where user_id = target and revoked_at is null;
  -- Each phone looks for itself, also one that has no device yet.
  perform private.announce(array[target], 'device_revoked', '{"device_id": null}');
  perform private.end_calls_of(target);
  perform private.help_groups_of(target);
  delete from public.statuses where author_id = target;
  update public.user_reports set state = 'resolved'
  where reported_user_id = target and state = 'open';
end $$;
grant execute on function public.admin_ban_user to authenticated;
