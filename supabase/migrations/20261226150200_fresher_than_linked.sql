-- Whoever signs in and then links a computer has confirmed nothing on it: it must not set a
-- password, nor add a number, on the strength of that sign-in.
create or replace function private.keep_sign_in() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  has_name boolean := coalesce(old.email, '') <> '';
  has_number boolean := coalesce(old.phone, '') <> '';
  -- A computer that was linked since may be what asks: the sign-in service doesn't say.
  is_fresh boolean := exists (
    select from private.fresh_sessions(old.id) fresh join auth.sessions s on s.id = fresh
    where s.created_at > all (
      select linked.created_at
      from private.linked_sessions join auth.sessions linked on linked.id = session_id
      where linked.user_id = old.id
    )
  );
  refusal text;
begin
  if coalesce(new.email, '') <> coalesce(old.email, '')
    or coalesce(new.email_change, '') not in ('', coalesce(old.email_change, ''))
  then
    refusal := 'Accounts have no e-mail address.';
  elsif coalesce(new.encrypted_password, '') not in ('', coalesce(old.encrypted_password, ''))
  then
    refusal := case
      when not has_name then 'This account has no password.'
      when not is_fresh then 'Please sign in with your present password first.'
    end;
  elsif coalesce(new.phone, '') <> coalesce(old.phone, '')
    or coalesce(new.phone_change, '') not in ('', coalesce(old.phone_change, ''))
  then
    refusal := case
      when has_number then 'An account keeps its phone number.'
      when not is_fresh and exists (
        select from private.linked_sessions join auth.sessions on id = session_id
        where user_id = old.id
      ) then 'Please remove your linked computers first, or sign in again.'
    end;
  end if;
  if refusal is not null then
    raise sqlstate 'PT422' using message = refusal;
  end if;
  return new;
end $$;
