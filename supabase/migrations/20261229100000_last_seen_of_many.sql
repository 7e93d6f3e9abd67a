-- A list asks for everybody on the screen at once.
create function public.list_last_seen(people uuid[])
returns table (user_id uuid, seen_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select person, public.get_last_seen(person) from unnest(people[1:100]) person
$$;
grant execute on function public.list_last_seen to authenticated;
