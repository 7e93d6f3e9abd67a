-- Whoever began and ended calls in a large group without pause told everybody there each
-- time. As before, but only those hear of the end for whom it rang.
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
      array(
        select callee_id from private.rings where call_id = target_room
        intersect select unnest(array_remove(private.members(chat), me))
      ),
      'room_end', jsonb_build_object('room_id', target_room));
  end if;
end $$;
