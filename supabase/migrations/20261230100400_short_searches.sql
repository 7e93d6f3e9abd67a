-- One or two letters stand somewhere in nearly every name, and no index finds them there.
-- It finds where words begin.

-- The exact username comes first: looking someone up by name reads one page.
create or replace function public.search_profiles(
  search_term text, result_limit integer default 20
)
returns table (id uuid, username text, display_name text, avatar_url text)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  term text := lower(ltrim(trim(search_term), '@'));
  beginning text := regexp_replace(term, '([\\%_])', '\\\1', 'g') || '%';
  part text := case when char_length(term) > 2 then '%' else '' end || beginning;
begin
  if term = '' then
    return;
  end if;
  return query
    select p.id, p.username, p.display_name, p.avatar_url
    from public.profiles p
    where (
        p.username ilike part or p.display_name ilike part
        or p.display_name ilike '% ' || beginning
      )
      and p.id <> me
      and not p.needs_setup
      and not exists (
        select from public.blocked_users where blocker_id = p.id and blocked_id = me
      )
    order by
      lower(p.username) = term desc,
      p.username ilike beginning desc,
      p.display_name ilike beginning desc,
      lower(p.username)
    limit least(result_limit, 100);
end $$;
