-- Who runs this deployment. Filled by hand: no request makes an administrator.
create table private.app_admins (
  user_id uuid primary key references auth.users on delete cascade
);
alter table private.app_admins enable row level security;

-- A linked computer may stand anywhere, so it never counts as one.
create function public.is_app_admin() returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.app_admins where user_id = auth.uid())
    and not private.is_linked(auth.jwt() ->> 'session_id')
$$;
grant execute on function public.is_app_admin to authenticated;

-- Every procedure of the dashboard begins with it.
create function private.require_admin() returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not public.is_app_admin() then
    raise exception 'Only administrators may do this.';
  end if;
end $$;
