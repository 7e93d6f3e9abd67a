-- Several people may start a call in their group at the same moment. As each phone rings
-- for nobody who is in a call, they would wait for each other in calls of their own: so all
-- come into the first. Whoever chose the wrong kind of call may start the other at once.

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
    -- One after the other.
    select title into chat_title from public.conversations
    where id = target_conversation_id for no key update;
    select id into room from private.call_rooms
    where conversation_id = target_conversation_id
      and created_at > now() - interval '10 seconds'
      and (call_type = target_call_type or created_by <> me)
    order by created_at desc limit 1;
    if room is not null then
      return public.get_call_room(room);
    end if;
  end if;
  insert into private.call_rooms
    (conversation_id, call_type, title, created_by, ends_at)
  values (
    target_conversation_id, target_call_type,
    left(coalesce(chat_title, room_title, ''), 80), me,
    now() + case when target_conversation_id is null
      then interval '7 days' else interval '24 hours' end)
  returning id into room;
  return public.get_call_room(room);
end $$;
