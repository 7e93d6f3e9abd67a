-- Also wakes the phones of people who are added to a call. They may share no chat with
-- anybody in it, so each is rung only by those whom they take calls from.
drop function public.room_pushes(uuid, uuid, uuid);

-- Null when nobody is to be rung.
create function public.room_pushes(
  sender uuid, target_room uuid, target_conversation uuid, people uuid[]
) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_agg(push)
  from private.living_room(target_room) room
  cross join private.members(room.conversation_id) members
  cross join unnest(coalesce(people[1:20], members)) person
  cross join jsonb_array_elements(private.push_to_callee(
    sender, person, jsonb_build_object(
      'kind', 'group_call', 'conversationId', room.conversation_id, 'roomId', room.id,
      'callType', room.call_type, 'groupName', room.title,
      'callerName', (
        select coalesce(display_name, username) from private.profiles where id = sender
      )),
    60)) push
  where room.id is not null and person <> sender and (
    (sender = any (members) and person = any (members)
      and (people is not null or room.conversation_id = target_conversation))
    or (people is not null and private.allows(person, sender, 'who_can_call')
      and not private.has_blocked(sender, person))
  )
$$;
grant execute on function public.room_pushes to service_role;
