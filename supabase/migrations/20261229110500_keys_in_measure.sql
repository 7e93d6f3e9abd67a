-- A member who made one key after another kept all others from getting theirs in, and
-- so from writing. Each person has a measure of their own in each chat: ten keys at
-- once, then one a minute.
create table private.key_allowances (
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  -- When the keys made so far count no more: each does so for a minute.
  used_until timestamptz not null,
  primary key (conversation_id, user_id)
);
alter table private.key_allowances enable row level security;

-- Whoever stays needs a key that those who went don't have, and always gets to make it.
create function private.allow_key_after_departure() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update private.key_allowances set used_until = now() + interval '9 minutes'
  where conversation_id = old.conversation_id
    and used_until > now() + interval '9 minutes';
  return null;
end $$;
create trigger allow_key_after_departure after delete on public.conversation_members
  for each row execute function private.allow_key_after_departure();

create or replace function public.store_conversation_session_keys(
  target_conversation uuid, target_epoch bigint, calling_device uuid, keys jsonb,
  target_key_check text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  next_epoch bigint;
begin
  perform private.require_own_device(target_conversation, calling_device);
  -- Of two phones that begin an epoch at once, one has to lose.
  perform from public.conversations where id = target_conversation for update;
  select coalesce(max(key_epoch), 0) + 1 into next_epoch
  from private.key_epochs where conversation_id = target_conversation;
  if target_epoch <> next_epoch then
    raise exception using detail = next_epoch, message =
      case when target_epoch < next_epoch then 'This key epoch already exists.'
      else 'This is not the next key epoch.' end;
  end if;
  insert into private.key_allowances as allowance
  values (target_conversation, auth.uid(), now() + interval '1 minute')
  on conflict (conversation_id, user_id) do update
    set used_until = greatest(allowance.used_until, now()) + interval '1 minute'
    where allowance.used_until <= now() + interval '9 minutes';
  if not found then
    raise exception 'You have made many keys for this chat. Try again in a minute.'
      using errcode = 'E2E02';
  end if;
  insert into private.key_epochs
  values (target_conversation, target_epoch, target_key_check);
  insert into public.conversation_session_keys (
    conversation_id, key_epoch, device_id, wrapped_key, signature,
    created_by_device_id, key_check
  )
  select target_conversation, target_epoch, d.id, k.wrapped_key, k.signature,
    calling_device, target_key_check
  from jsonb_to_recordset(keys) k (device_id uuid, wrapped_key text, signature text)
  join private.member_devices(target_conversation) d on d.id = k.device_id;
  if not found then
    raise exception 'None of these devices is in the chat any more.';
  end if;
end $$;
