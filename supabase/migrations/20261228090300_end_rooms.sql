-- Whoever has started a call in a group ends it by leaving before anybody has come:
-- otherwise phones would ring on for nobody.

create function public.end_call_room(target_room uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat uuid;
begin
  delete from private.call_rooms
  where id = target_room and created_by = me and conversation_id is not null
  returning conversation_id into chat;
  if found then
    perform private.announce(
      array_remove(private.members(chat), me),
      'room_end', jsonb_build_object('room_id', target_room));
  end if;
end $$;

grant execute on function public.end_call_room to authenticated;
