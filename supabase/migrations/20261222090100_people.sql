-- Profiles, and who may see what of whom.

create table private.profiles (
  id uuid primary key references auth.users on delete cascade,
  username text,
  display_name text check (char_length(display_name) <= 80),
  avatar_url text,
  bio text check (char_length(bio) <= 160),
  needs_setup boolean not null default true,
  verified_at timestamptz,
  username_changed_at timestamptz,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
alter table private.profiles enable row level security;
create unique index profiles_username_key on private.profiles (lower(username));
create index profiles_search on private.profiles using gin (
  username extensions.gin_trgm_ops, display_name extensions.gin_trgm_ops
);

create function private.create_profile() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into private.profiles (id) values (new.id);
  return null;
end $$;
create trigger create_profile after insert on auth.users
  for each row execute function private.create_profile();

create table public.user_settings (
  user_id uuid primary key default auth.uid()
    references auth.users on delete cascade,
  privacy jsonb not null default '{}' check (jsonb_typeof(privacy) = 'object'),
  notifications jsonb not null default '{}'
    check (jsonb_typeof(notifications) = 'object'),
  appearance text not null default 'system'
    check (appearance in ('system', 'light', 'dark'))
);
alter table public.user_settings enable row level security;
create policy "own settings" on public.user_settings to authenticated
  using (user_id = (select auth.uid()));
grant select, insert, update on public.user_settings to authenticated;

-- The people someone keeps as contacts. Privacy choices of "contacts" mean these.
create table public.contacts (
  owner_user_id uuid not null references auth.users on delete cascade,
  contact_user_id uuid not null references auth.users on delete cascade,
  nickname text,
  phone text,
  primary key (owner_user_id, contact_user_id)
);
alter table public.contacts enable row level security;
create index contacts_by_contact on public.contacts (contact_user_id);
create policy "own contacts" on public.contacts to authenticated
  using (owner_user_id = (select auth.uid()));
grant select, insert, update, delete on public.contacts to authenticated;

create table public.blocked_users (
  blocker_id uuid not null default auth.uid()
    references auth.users on delete cascade,
  blocked_id uuid not null constraint blocked_users_blocked_id_fkey
    references private.profiles on delete cascade,
  created_at timestamptz not null default now(),
  primary key (blocker_id, blocked_id)
);
alter table public.blocked_users enable row level security;
create index blocked_users_by_blocked on public.blocked_users (blocked_id);
create policy "own blocks" on public.blocked_users to authenticated
  using (blocker_id = (select auth.uid()));
grant select, delete, insert (blocker_id, blocked_id)
  on public.blocked_users to authenticated;

-- Lists on phones may still show somebody who has deleted their account.
create function private.require_person(person uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (select from private.profiles where id = person) then
    raise exception 'This person is not here any more.';
  end if;
end $$;

create function private.check_contact() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.owner_user_id = new.contact_user_id then
    raise exception 'You can''t add yourself to your contacts.';
  end if;
  perform private.require_person(new.contact_user_id);
  return new;
end $$;
create trigger check_contact before insert or update on public.contacts
  for each row execute function private.check_contact();

create function private.check_block() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.blocker_id = new.blocked_id then
    raise exception 'You can''t block yourself.';
  end if;
  perform private.require_person(new.blocked_id);
  -- Blocking twice is no mistake that anybody has to hear of. It is the blocker's
  -- alone to do, or strangers could find out by trying.
  if new.blocker_id = auth.uid() and exists (
    select from public.blocked_users
    where blocker_id = new.blocker_id and blocked_id = new.blocked_id
  ) then
    return null;
  end if;
  return new;
end $$;
create trigger check_block before insert on public.blocked_users
  for each row execute function private.check_block();

create function private.has_blocked(blocker uuid, other uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.blocked_users
    where blocker_id = blocker and blocked_id = other
  )
$$;

-- Null when the phone's default holds.
create function private.privacy_choice(owner uuid, setting text) returns text
language sql stable security definer set search_path = '' as $$
  select privacy ->> setting from public.user_settings where user_id = owner
$$;

-- The one answer to every question of privacy: may the viewer have what the
-- owner's choice guards? Lists of people ask it for each of them, so it is one
-- query: calling the helpers above takes seven times as long.
create function private.allows(owner uuid, viewer uuid, setting text)
returns boolean
language sql stable security definer set search_path = '' as $$
  select owner = viewer or (
    not exists (
      select from public.blocked_users
      where blocker_id = owner and blocked_id = viewer
    )
    and case coalesce(
        (select privacy ->> setting from public.user_settings where user_id = owner),
        case setting when 'who_can_add_to_groups' then 'contacts' else 'everyone' end
      )
      when 'everyone' then true
      when 'contacts' then exists (
        select from public.contacts
        where owner_user_id = owner and contact_user_id = viewer
      )
      else false
    end
  )
$$;
grant execute on function private.allows to authenticated;

-- Everybody may look anybody up by id; picture and about text only as their
-- owner allows. The view reads with its owner's rights, so this is the guard.
create view public.profiles as
select
  id,
  username,
  display_name,
  case when private.allows(id, auth.uid(), 'profile_photo')
    then avatar_url end as avatar_url,
  case when private.allows(id, auth.uid(), 'bio') then bio end as bio,
  needs_setup,
  verified_at,
  username_changed_at,
  created_at,
  updated_at
from private.profiles;
grant select, update (display_name, avatar_url, bio)
  on public.profiles to authenticated;

create function private.update_own_profile() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if old.id is distinct from auth.uid() then
    return null;
  end if;
  if new.display_name is distinct from old.display_name then
    new.display_name := trim(new.display_name);
    if coalesce(char_length(new.display_name), 0) not between 1 and 50 then
      raise exception 'A name has 1 to 50 characters.';
    end if;
  end if;
  if char_length(new.bio) > 160 then
    raise exception 'The about text has at most 160 characters.';
  end if;
  if new.avatar_url not like old.id || '/avatar-%' then
    raise exception 'Please choose a picture of your own.';
  end if;
  update private.profiles
  set display_name = new.display_name, avatar_url = new.avatar_url,
      bio = new.bio, updated_at = now()
  where id = old.id
  returning updated_at into new.updated_at;
  return new;
end $$;
create trigger update_own_profile instead of update on public.profiles
  for each row execute function private.update_own_profile();

create function public.get_profile_for_viewer(target_user uuid)
returns table (
  id uuid, username text, display_name text, avatar_url text, bio text,
  created_at timestamptz, updated_at timestamptz
)
language sql stable security definer set search_path = '' as $$
  select p.id, p.username, p.display_name, p.avatar_url, p.bio,
         p.created_at, p.updated_at
  from public.profiles p
  where p.id = target_user and private.caller() is not null
$$;

-- The exact username comes first: looking someone up by name reads one page.
create function public.search_profiles(
  search_term text, result_limit integer default 20
)
returns table (id uuid, username text, display_name text, avatar_url text)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  term text := lower(ltrim(trim(search_term), '@'));
  pattern text := regexp_replace(term, '([\\%_])', '\\\1', 'g') || '%';
begin
  if term = '' then
    return;
  end if;
  return query
    select p.id, p.username, p.display_name, p.avatar_url
    from public.profiles p
    where (p.username ilike '%' || pattern or p.display_name ilike '%' || pattern)
      and p.id <> me
      and not p.needs_setup
      and not exists (
        select from public.blocked_users where blocker_id = p.id and blocked_id = me
      )
    order by
      lower(p.username) = term desc,
      p.username ilike pattern desc,
      p.display_name ilike pattern desc,
      lower(p.username)
    limit least(result_limit, 100);
end $$;

-- Accounts keep their number with or without a "+". Numbers that match nobody
-- are not kept.
create function public.find_contacts_by_phone(phones text[])
returns table (
  user_id uuid, username text, display_name text, avatar_url text, phone text
)
language plpgsql stable security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  if cardinality(phones) > 2000 then
    raise exception 'Please look up at most 2000 numbers at once.';
  end if;
  return query
    select p.id, p.username, p.display_name, p.avatar_url, sent.phone
    from (
      select distinct number as phone, regexp_replace(number, '\D', '', 'g') digits
      from unnest(phones) number
    ) sent
    join auth.users u on u.phone in (sent.digits, '+' || sent.digits)
    join public.profiles p on p.id = u.id
    where sent.digits <> '' and (not p.needs_setup or p.id = me);
end $$;

-- A number is shown to the people whom its owner keeps as contacts.
create function public.get_contact_phone(target uuid) returns text
language sql stable security definer set search_path = '' as $$
  select u.phone
  from auth.users u
  join public.contacts c
    on c.owner_user_id = u.id and c.contact_user_id = private.caller()
  where u.id = target
$$;

grant execute on function
  public.get_profile_for_viewer, public.search_profiles,
  public.find_contacts_by_phone, public.get_contact_phone
to authenticated;
