-- Usernames, sign-in by username, recovery, and errors that phones report.

create function private.is_username(candidate text) returns boolean
language sql immutable set search_path = '' as $$
  select candidate ~ '^[A-Za-z0-9._]{3,27}$'
    and candidate !~ '(^\.|\.\.|\.$)'
    -- The people search takes digits for a phone number.
    and candidate ~ '[A-Za-z._]'
$$;

create function private.is_free_username(candidate text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_username(candidate) and not exists (
    select from private.profiles
    where lower(username) = lower(candidate) and id is distinct from auth.uid()
  )
$$;

create function public.username_available(candidate text) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_free_username(candidate) and private.caller() is not null
$$;

create function public.available_usernames(candidates text[]) returns text[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(candidate order by place), '{}')
  from unnest(candidates) with ordinality named (candidate, place)
  where private.caller() is not null and private.is_free_username(candidate)
$$;

create function private.set_username(new_username text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not coalesce(private.is_username(new_username), false) then
    raise exception 'A username has 3 to 27 letters, digits, dots and underscores, '
      'not only digits, and no dot at an end or beside another.';
  end if;
  update private.profiles set username = new_username, updated_at = now()
  where id = private.caller();
exception when unique_violation then
  raise exception 'This username is taken.';
end $$;

create function public.complete_profile_setup(
  new_username text, new_display_name text
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chosen_name text := trim(new_display_name);
begin
  if coalesce(char_length(chosen_name), 0) not between 1 and 80 then
    raise exception 'A name has 1 to 80 characters.';
  end if;
  -- A phone that lost the answer asks again. Any other name goes the way that
  -- has a waiting time.
  if exists (
    select from private.profiles
    where id = me and not needs_setup and username is distinct from new_username
  ) then
    raise exception 'This account has a username already.';
  end if;
  perform private.set_username(new_username);
  update private.profiles
  set display_name = chosen_name, needs_setup = false
  where id = me;
end $$;

create function public.change_username(new_username text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  free_from timestamptz := (
    select username_changed_at + interval '45 days'
    from private.profiles where id = me
  );
begin
  if free_from > now() then
    raise exception 'You can change your username again in % days.',
      ceil(extract(epoch from free_from - now()) / 86400);
  end if;
  perform private.set_username(new_username);
  update private.profiles set username_changed_at = now() where id = me;
end $$;

-- Accounts with a password sign in by their username. The sign-in service knows
-- them by an address that nobody gets mail at.
create function public.resolve_username(candidate text) returns text
language sql stable security definer set search_path = '' as $$
  select u.email
  from private.profiles p join auth.users u using (id)
  where lower(p.username) = lower(candidate) and u.encrypted_password <> ''
$$;

-- Older accounts have a recovery key: "OVU-" and 20 hexadecimal digits in five
-- groups. That is too much to guess, so a plain digest keeps it.
create table private.recovery_keys (
  user_id uuid primary key references auth.users on delete cascade,
  key_hash text not null,
  failures integer not null default 0,
  failed_at timestamptz
);
alter table private.recovery_keys enable row level security;

-- A refusal is answered, not raised: raising would take back the count.
create function public.reset_password_with_recovery_key(
  account_username text, recovery_key text, new_password text
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  account private.recovery_keys;
  refusal text;
begin
  select k.* into account
  from private.recovery_keys k join private.profiles p on p.id = k.user_id
  where lower(p.username) = lower(account_username)
  for update of k;

  if account.failures >= 5 and account.failed_at > now() - interval '15 minutes' then
    refusal := 'Too many tries. Please try again in 15 minutes.';
  elsif account.user_id is null or account.key_hash is distinct from
      encode(sha256(convert_to(recovery_key, 'UTF8')), 'hex') then
    refusal := 'Username or recovery key is incorrect.';
    update private.recovery_keys
    set failures = case
          when failed_at > now() - interval '15 minutes' then failures + 1
          else 1
        end,
        failed_at = now()
    where user_id = account.user_id;
  elsif coalesce(char_length(new_password), 0) not between 10 and 128 then
    refusal := 'Password must be between 10 and 128 characters.';
  end if;

  if refusal is not null then
    perform set_config('response.status', '400', true);
    return jsonb_build_object('code', 'P0001', 'message', refusal);
  end if;

  update private.recovery_keys set failures = 0 where user_id = account.user_id;
  update auth.users
  set encrypted_password = extensions.crypt(new_password, extensions.gen_salt('bf')),
      updated_at = now()
  where id = account.user_id;
  -- Whoever knew the old password is signed out with it.
  delete from auth.sessions where user_id = account.user_id;
  return null;
end $$;

grant execute on function
  public.username_available, public.available_usernames,
  public.complete_profile_setup, public.change_username
to authenticated;
grant execute on function
  public.resolve_username, public.reset_password_with_recovery_key
to anon, authenticated;

create table public.client_errors (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users on delete cascade,
  message text,
  stack text,
  screen text,
  app_version text,
  platform text,
  fatal boolean,
  created_at timestamptz not null default now()
);
alter table public.client_errors enable row level security;
create policy "own errors" on public.client_errors for insert to authenticated
  with check (user_id = (select auth.uid()));
grant insert (user_id, message, stack, screen, app_version, platform, fatal)
  on public.client_errors to authenticated;

-- A report that is too long still says what went wrong.
create function private.cut_client_error() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.message := left(new.message, 1000);
  new.stack := left(new.stack, 6000);
  new.screen := left(new.screen, 200);
  new.app_version := left(new.app_version, 40);
  return new;
end $$;
create trigger cut_client_error before insert on public.client_errors
  for each row execute function private.cut_client_error();
