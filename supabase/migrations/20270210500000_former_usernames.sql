-- Shared links, printed codes and mentions go on naming whoever had a username. A
-- stranger who took it at once would get what people write to them. The hold is longer
-- than the 45 days in which its owner can't take it back.
create table private.former_usernames (
  -- In small letters.
  username text primary key,
  user_id uuid not null references private.profiles on delete cascade,
  held_until timestamptz not null default now() + interval '90 days'
);
alter table private.former_usernames enable row level security;
create index former_usernames_by_user on private.former_usernames (user_id);

create function private.hold_former_username() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into private.former_usernames as known (username, user_id)
  values (lower(old.username), old.id)
  on conflict (username) do update
    set user_id = excluded.user_id, held_until = excluded.held_until;
  return null;
end $$;
create trigger hold_former_username after update of username on private.profiles
  for each row when (not old.needs_setup and lower(old.username) <> lower(new.username))
  execute function private.hold_former_username();

create or replace function private.is_free_username(candidate text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_username(candidate) and not exists (
    select from private.profiles
    where lower(username) = lower(candidate) and id is distinct from auth.uid()
  ) and not exists (
    select from private.former_usernames
    where username = lower(candidate) and user_id is distinct from auth.uid()
      and held_until > now()
  )
$$;

create or replace function private.set_username(new_username text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not coalesce(private.is_username(new_username), false) then
    raise exception 'A username has 3 to 27 letters, digits, dots and underscores, '
      'not only digits, and no dot at an end or beside another.';
  end if;
  if not private.is_free_username(new_username) then
    raise unique_violation;
  end if;
  update private.profiles set username = new_username, updated_at = now()
  where id = private.caller();
exception when unique_violation then
  raise exception 'This username is taken.';
end $$;
