-- Phones ask for eight. A million in one request kept the database busy for half a minute.
create or replace function public.available_usernames(candidates text[]) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(candidate order by place), '{}')
  from unnest(candidates[:20]) with ordinality named (candidate, place)
  where private.caller() is not null and private.is_free_username(candidate)
$$;
