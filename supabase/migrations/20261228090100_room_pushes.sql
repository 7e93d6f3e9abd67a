-- Tells phones that sleep of a group call. Null when there is none in this chat.
create function public.room_pushes(sender uuid, target_conversation uuid, target_room uuid)
returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_agg(push)
  from private.living_room(target_room) room
  join public.conversation_members m using (conversation_id)
  cross join jsonb_array_elements(private.push_to_callee(
    sender, m.user_id, jsonb_build_object(
      'kind', 'group_call', 'conversationId', room.conversation_id, 'roomId', room.id,
      'callType', room.call_type, 'groupName', room.title,
      'callerName', (
        select coalesce(display_name, username) from private.profiles where id = sender
      )),
    60)) push
  where room.conversation_id = target_conversation and m.user_id <> sender
    and private.is_member(target_conversation, sender)
$$;
grant execute on function public.room_pushes to service_role;
