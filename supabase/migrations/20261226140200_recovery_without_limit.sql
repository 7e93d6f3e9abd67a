-- Nobody guesses 80 bits. A limit only let strangers keep the owner out.
alter table private.recovery_keys drop column failures, drop column failed_at;

drop function public.reset_password_with_recovery_key;
create function public.reset_password_with_recovery_key(
  account_username text, recovery_key text, new_password text
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  account uuid := (
    select k.user_id
    from private.recovery_keys k join private.profiles p on p.id = k.user_id
    where lower(p.username) = lower(account_username)
      and k.key_hash = encode(sha256(convert_to(recovery_key, 'UTF8')), 'hex')
  );
begin
  if account is null then
    raise exception 'Username or recovery key is incorrect.';
  end if;
  if coalesce(char_length(new_password), 0) not between 10 and 128 then
    raise exception 'Password must be between 10 and 128 characters.';
  end if;
  update auth.users
  set encrypted_password = extensions.crypt(new_password, extensions.gen_salt('bf')),
      updated_at = now()
  where id = account;
  -- Whoever knew the old password is signed out with it.
  delete from auth.sessions where user_id = account;
end $$;
grant execute on function public.reset_password_with_recovery_key to anon, authenticated;
