-- A browser that lets another one in would leave that behind when it is removed. For the
-- server function `web-link`.
create function public.is_linked_session(session text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_linked(session)
$$;
grant execute on function public.is_linked_session to service_role;
