-- The sign-in service passes on no reason of a trigger, and may have texted the code by
-- then. So phones ask before whether the account may get a number.

-- A computer that was linked since may be what asks: the sign-in service doesn't say.
create function private.has_signed_in_anew(account uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from private.fresh_sessions(account) fresh join auth.sessions s on s.id = fresh
    where s.created_at > all (
      select linked.created_at
      from private.linked_sessions join auth.sessions linked on linked.id = session_id
      where linked.user_id = account
    )
  )
$$;

create function private.may_add_number(account uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.has_signed_in_anew(account) or not exists (
    select from private.linked_sessions join auth.sessions on id = session_id
    where user_id = account
  )
$$;

create function public.may_add_number() returns boolean
language sql stable security definer set search_path = '' as $$
  select private.may_add_number(private.caller())
$$;
grant execute on function public.may_add_number to authenticated;

create or replace function private.keep_sign_in() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  has_name boolean := coalesce(old.email, '') <> '';
  has_number boolean := coalesce(old.phone, '') <> '';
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
      when not private.has_signed_in_anew(old.id)
        then 'Please sign in with your present password first.'
    end;
  elsif coalesce(new.phone, '') <> coalesce(old.phone, '')
    or coalesce(new.phone_change, '') not in ('', coalesce(old.phone_change, ''))
  then
    refusal := case
      when has_number then 'An account keeps its phone number.'
      when not private.may_add_number(old.id)
        then 'Please remove your linked computers first, or sign in again.'
    end;
  end if;
  if refusal is not null then
    raise sqlstate 'PT422' using message = refusal;
  end if;
  return new;
end $$;
