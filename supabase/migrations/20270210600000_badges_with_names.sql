-- Whoever reads what somebody is called reads in the same answer whether that name was
-- checked: a new name must never stand beside the badge of the last one.
drop function public.get_profile_for_viewer(uuid);
create function public.get_profile_for_viewer(target_user uuid)
returns table (
  id uuid, username text, display_name text, avatar_url text, bio text,
  verified_at timestamptz, created_at timestamptz, updated_at timestamptz
)
language sql stable security definer set search_path = '' as $$
  select p.id, p.username, p.display_name, p.avatar_url, p.bio,
         p.verified_at, p.created_at, p.updated_at
  from public.profiles p
  where p.id = target_user and private.caller() is not null
$$;
grant execute on function public.get_profile_for_viewer to authenticated;
