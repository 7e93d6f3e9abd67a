-- Calls of up to four people. The server keeps only that there is one; who is in it and
-- what their phones tell each other goes over the channel `room:<id>`.

create table private.call_rooms (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid references public.conversations on delete cascade,
  call_type text not null check (call_type in ('audio', 'video')),
  title text not null,
  created_by uuid not null references auth.users on delete cascade,
  created_at timestamptz not null default now(),
  ends_at timestamptz not null
);
create index call_rooms_by_chat on private.call_rooms (conversation_id);
create index call_rooms_by_maker on private.call_rooms (created_by);

create function private.living_room(room uuid) returns private.call_rooms
language sql stable security definer set search_path = '' as $$
  select * from private.call_rooms where id = room and ends_at > now()
$$;

-- Whoever has the id may know: people without a common chat join by a link. Null when the
-- call has ended.
create function public.get_call_room(room_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.caller();
  return (
    select jsonb_build_object('id', id, 'call_type', call_type, 'title', title,
      'conversation_id', conversation_id)
    from private.living_room(room_id) where id is not null
  );
end $$;

-- How long a room stays without word from anybody in it. Without a chat people join by its
-- link, some days later, too.
create function private.room_end(conversation uuid) returns timestamptz
language sql stable set search_path = '' as $$
  select now() + case when conversation is null
    then interval '7 days' else interval '75 seconds' end
$$;

-- The room in which people of the chat talk already, or a new one. A call in a group has the
-- group's title, whatever the phone says.
create function public.create_call_room(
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
      left(coalesce(chat_title, room_title, ''), 80), me,
      private.room_end(target_conversation_id))
    returning id into room;
  end if;
  return public.get_call_room(room);
end $$;

-- Said again and again by phones that are in it, also by those that were cut off meanwhile.
create function public.keep_call_room(target_room uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.caller();
  update private.call_rooms set ends_at = private.room_end(conversation_id)
  where id = target_room and conversation_id is not null;
end $$;

-- Said by the last one to leave, who may have come by the link. Phones that still ring
-- would ring for nobody.
create function public.end_call_room(target_room uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat uuid;
begin
  update private.call_rooms set ends_at = now()
  where id = target_room and conversation_id is not null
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
create function public.invite_to_call_room(target_room uuid, people uuid[] default null)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  room private.call_rooms := private.living_room(target_room);
  members uuid[] := private.members(room.conversation_id);
  invited uuid[] := people;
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
  perform private.announce(
    array(
      select distinct person from unnest(invited) person
      where person <> me and not private.has_blocked(person, me)
    ),
    'room_invite',
    jsonb_build_object(
      'room_id', room.id, 'call_type', room.call_type, 'title', room.title,
      'conversation_id', room.conversation_id,
      'from_name', (
        select coalesce(display_name, username) from private.profiles where id = me
      ))
  );
end $$;

grant execute on function
  public.get_call_room, public.create_call_room, public.keep_call_room,
  public.end_call_room, public.invite_to_call_room
to authenticated;

create function private.is_living_room(topic text) returns boolean
language sql stable security definer set search_path = '' as $$
  select case when topic ~ '^room:[0-9a-f-]{36}$'
    then (private.living_room(substr(topic, 6)::uuid)).id is not null
    else false end
$$;
grant execute on function private.is_living_room to authenticated;
create policy "hear group calls" on realtime.messages for select to authenticated
  using (private.is_living_room((select realtime.topic())));
create policy "take part in group calls" on realtime.messages
  for insert to authenticated
  with check (private.is_living_room((select realtime.topic())));

select cron.schedule('clear old rooms', '37 3 * * *',
  $$delete from private.call_rooms where ends_at < now() - interval '1 day'$$);
