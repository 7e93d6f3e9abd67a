-- Four can be in a call. Of a long list only the first are looked up: a hundred thousand
-- names took the server seconds.
create or replace function public.list_room_departures(target_room uuid, people text[])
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
