-- Whoever left a group or was removed is out of its calls, too, unless a member rings them.
-- Everybody else may come by the link.

-- The call into which a member has rung them since.
alter table private.departures add rung_for uuid;

create function private.is_welcome(room private.call_rooms, person uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_member(room.conversation_id, person) or not exists (
    select from private.departures
    where user_id = person and conversation_id = room.conversation_id
      and rung_for is distinct from room.id
  )
$$;

-- Null when it has ended, or isn't for this person.
create function private.open_room(room uuid, person uuid) returns private.call_rooms
language sql stable security definer set search_path = '' as $$
  select * from private.call_rooms r
  where id = room and ends_at > now() and private.is_welcome(r, person)
$$;

-- Realtime asks when a phone joins, and again whenever it shows a new sign-in. Until then
-- whoever has left may stay in the channel, so the others' phones are told to look.
create function private.may_join_room(topic text) returns boolean
language sql stable security definer set search_path = '' as $$
  select case when topic ~ '^room:[0-9a-f-]{36}$'
    then (private.open_room(substr(topic, 6)::uuid, auth.uid())).id is not null
    else false end
$$;
grant execute on function private.may_join_room to authenticated;
alter policy "hear group calls" on realtime.messages
  using (private.may_join_room((select realtime.topic())));
alter policy "take part in group calls" on realtime.messages
  with check (private.may_join_room((select realtime.topic())));
drop function private.is_living_room;

create function private.put_out_of_calls() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update private.departures set rung_for = null
  where user_id = old.user_id and conversation_id = old.conversation_id
    and rung_for is not null;
  perform realtime.send('{}', 'departure', 'room:' || id, true)
  from private.call_rooms
  where conversation_id = old.conversation_id and ends_at > now();
  return null;
end $$;
create trigger put_out_of_calls after delete on public.conversation_members
  for each row execute function private.put_out_of_calls();

-- Those of these people who are out of the room's chat and of its call. In the channel
-- anybody can show any id, so what nobody has counts as theirs.
-- Four can be in a call: of a long list only the first are looked up, as a hundred
-- thousand names would take seconds.
create function public.list_room_departures(target_room uuid, people text[])
returns text[]
language sql stable security definer set search_path = '' as $$
  select array(
    select person
    from private.call_rooms room, unnest(people) with ordinality _ (person, place)
    where room.id = target_room
      and (person = private.caller()::text or private.is_welcome(room, private.caller()))
      and case
        when place <= 100 and person ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$'
        then not private.is_welcome(room, person::uuid) else true end
  )
$$;
grant execute on function public.list_room_departures to authenticated;

-- What somebody reads of a room. Only who is in its chat is told which that is: anybody
-- can name a group, and ring for others in its call. Phones have their own words for a
-- call without a chat; older ones show these.
create function private.describe_room(room private.call_rooms, is_member boolean)
returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_build_object(
    'call_type', room.call_type,
    'title', case when is_member then room.title else 'Group call' end,
    'conversation_id', case when is_member then room.conversation_id end)
$$;

create or replace function public.get_call_room(room_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  room private.call_rooms := private.open_room(room_id, me);
begin
  if room.id is null then return null; end if;
  return jsonb_build_object('id', room.id)
    || private.describe_room(room, private.is_member(room.conversation_id, me));
end $$;

-- The room in which people of the chat talk already, or a new one. It has the chat's
-- title, whatever the phone says.
create or replace function public.create_call_room(
  target_conversation_id uuid, target_call_type text, room_title text
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat_title text;
  room uuid;
begin
  if target_conversation_id is not null then
    perform private.require_member(target_conversation_id);
    -- Two may start one at the same moment: one after the other.
    select title into chat_title from public.conversations
    where id = target_conversation_id for no key update;
    select id into room from private.call_rooms
    where conversation_id = target_conversation_id and ends_at > now()
    order by created_at desc limit 1;
  end if;
  if room is null then
    insert into private.call_rooms
      (conversation_id, call_type, title, created_by, ends_at)
    values (
      target_conversation_id, target_call_type,
      left(coalesce(chat_title, 'Group call'), 80), me,
      private.room_end(target_conversation_id))
    returning id into room;
  end if;
  return public.get_call_room(room);
end $$;
update private.call_rooms room set title = 'Group call'
where not exists (
  select from public.conversations where id = room.conversation_id and title is not null
);

-- Said again and again by phones of members that are in it. One that has ended doesn't
-- come back, also when it ends at this moment.
create or replace function public.keep_call_room(target_room uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  update private.call_rooms set ends_at = private.room_end(conversation_id)
  where id = target_room and ends_at > clock_timestamp()
    and private.is_member(conversation_id, me);
end $$;

-- Said by the last one to leave. Phones that still ring would ring for nobody. After
-- somebody who came by the link it ends by itself.
create or replace function public.end_call_room(target_room uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat uuid;
begin
  update private.call_rooms set ends_at = now()
  where id = target_room and ends_at > now() and private.is_member(conversation_id, me)
  returning conversation_id into chat;
  if found then
    perform private.announce(
      array_remove(private.members(chat), me),
      'room_end', jsonb_build_object('room_id', target_room));
  end if;
end $$;

-- Rings for these people, or for everybody in the room's chat. Only the server can write to
-- their inboxes, so nobody rings under another's name. Members of the chat may be rung by
-- each other; others only by those whom they take calls from.
create or replace function public.invite_to_call_room(
  target_room uuid, people uuid[] default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  room private.call_rooms := private.open_room(target_room, me);
  members uuid[] := private.members(room.conversation_id);
  invited uuid[] := people;
  invitation jsonb;
begin
  if room.id is null then
    raise exception 'This call has ended.';
  end if;
  if people is null then
    perform private.require_member(room.conversation_id);
    invited := members;
  elsif cardinality(people) > 20 then
    raise exception 'You can''t ring so many people at once.';
  end if;
  perform private.check_callee(person) from unnest(invited) person
  where person <> me and not (me = any (members) and person = any (members)) is true;
  if me = any (members) then
    update private.departures set rung_for = room.id
    where conversation_id = room.conversation_id and user_id = any (invited);
  end if;
  invited := private.ring(me, array(
    select distinct person from unnest(invited) person
    where person <> me and not private.has_blocked(person, me)
      and private.is_welcome(room, person)
  ), room.id);
  invitation := jsonb_build_object('room_id', room.id, 'from_name', (
    select coalesce(display_name, username) from private.profiles where id = me
  ));
  perform private.announce(
    array_agg(person), 'room_invite',
    invitation || private.describe_room(room, is_member))
  from unnest(invited) person
  cross join lateral (select person = any (members) as is_member) _
  group by is_member;
end $$;

-- Null when nobody is to be rung.
create or replace function public.room_pushes(
  sender uuid, target_room uuid, target_conversation uuid, people uuid[]
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  room private.call_rooms := private.open_room(target_room, sender);
  members uuid[] := private.members(room.conversation_id);
  rung uuid[];
begin
  if room.id is null then return null; end if;
  rung := private.ring(sender, array(
    select distinct person from unnest(coalesce(people[1:20], members)) person
    where person <> sender and (
      (sender = any (members) and person = any (members)
        and (people is not null or room.conversation_id = target_conversation))
      or (people is not null and private.allows(person, sender, 'who_can_call')
        and not private.has_blocked(sender, person)
        and (sender = any (members) or private.is_welcome(room, person)))
    )
  ), room.id, by_push => true);
  return (
    select jsonb_agg(push)
    from unnest(rung) person
    cross join private.describe_room(room, person = any (members)) about
    cross join jsonb_array_elements(private.push_to_callee(
      sender, person, jsonb_build_object(
        'kind', 'group_call', 'roomId', room.id,
        'conversationId', about -> 'conversation_id',
        'callType', about -> 'call_type', 'groupName', about -> 'title',
        'callerName', (
          select coalesce(display_name, username) from private.profiles where id = sender
        )),
      60)) push
  );
end $$;
drop function private.living_room;
