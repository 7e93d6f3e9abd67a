-- Anybody may sign up with somebody's number and a password of their own. Nobody gets in
-- with it before a code has proved the number, and whoever proves it later must not let
-- them in: such a password ends then. Accounts that sign in by name keep theirs.
create function private.forget_unproven_password() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.encrypted_password := '';
  return new;
end $$;
create trigger forget_unproven_password before update on auth.users
  for each row when (
    old.phone_confirmed_at is null and new.phone_confirmed_at is not null
    and coalesce(new.email, '') = ''
  )
  execute function private.forget_unproven_password();
