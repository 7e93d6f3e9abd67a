-- One member alone must not keep a chat from getting new keys, nor a device from
-- getting the right ones.

-- Epochs were taken in any order, and a chat was at its end once somebody had taken
-- the highest number. Such a chat goes on above it.
drop trigger announce_update on public.conversations;
drop trigger keep_encryption on public.conversations;
alter table public.conversations alter current_epoch type bigint;
alter table public.conversation_session_keys alter key_epoch type bigint;
alter table public.messages alter key_epoch type bigint;
alter table public.message_edits alter previous_key_epoch type bigint;
alter table public.attachments alter key_epoch type bigint;
create trigger announce_update
  after update of title, avatar_url, description, admins_only_send,
    disappearing_seconds, slow_mode_seconds, encryption_version, current_epoch
  on public.conversations
  for each row when (old.* is distinct from new.*)
  execute function private.announce_row('conversation_update');
create trigger keep_encryption before update of encryption_version, current_epoch
  on public.conversations
  for each row execute function private.keep_encryption();

-- Every epoch that a chat ever had: a number stays taken when the copies of its key
-- are gone. The check is the same for whoever holds the key, so a device sees
-- whether it was handed the one that the others have.
create table private.key_epochs (
  conversation_id uuid not null references public.conversations on delete cascade,
  key_epoch bigint not null,
  key_check text,
  primary key (conversation_id, key_epoch)
);
alter table private.key_epochs enable row level security;
insert into private.key_epochs (conversation_id, key_epoch)
select conversation_id, key_epoch from public.conversation_session_keys
union
select id, current_epoch from public.conversations where current_epoch > 0;

alter table public.conversation_session_keys add key_check text;

-- Whose copies a device could not use. They wait while others have the chance to
-- hand it theirs, and not for ever: it may have been a mistake.
create table private.refused_keys (
  conversation_id uuid not null references public.conversations on delete cascade,
  key_epoch bigint not null,
  device_id uuid not null references public.devices on delete cascade,
  giver uuid not null,
  until timestamptz not null default now() + interval '1 minute',
  primary key (conversation_id, key_epoch, device_id, giver)
);
alter table private.refused_keys enable row level security;
create index refused_keys_by_end on private.refused_keys (until);

drop function
  public.store_conversation_session_keys, public.add_conversation_device_key,
  public.request_conversation_keys, public.advance_conversation_epoch;

-- A refused number comes with the one to take instead.
create function public.store_conversation_session_keys(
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

create function public.add_conversation_device_key(
  target_conversation uuid, target_epoch bigint, calling_device uuid,
  target_device uuid, target_wrapped_key text, target_signature text default null
) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  epoch private.key_epochs;
begin
  perform private.require_own_device(target_conversation, calling_device);
  if not exists (
    select from private.member_devices(target_conversation) where id = target_device
  ) then
    raise exception 'This device is not in the chat any more.';
  end if;
  select * into epoch from private.key_epochs
  where conversation_id = target_conversation and key_epoch = target_epoch;
  if not found then
    raise exception 'The chat has no such key epoch yet.';
  end if;
  if exists (
    select from private.refused_keys
    where conversation_id = target_conversation and key_epoch = target_epoch
      and device_id = target_device and giver = auth.uid() and until > now()
  ) then
    return false;
  end if;
  insert into public.conversation_session_keys (
    conversation_id, key_epoch, device_id, wrapped_key, signature,
    created_by_device_id, key_check
  )
  values (
    target_conversation, target_epoch, target_device, target_wrapped_key,
    target_signature, calling_device, epoch.key_check
  )
  on conflict do nothing;
  return found;
end $$;

-- Makes room for a copy from somebody else. Only the device itself can say that its
-- copy is of no use, and only of the copy that it has seen.
create function public.refuse_conversation_key(
  target_conversation uuid, target_epoch bigint, calling_device uuid,
  refused_wrapped_key text
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_own_device(target_conversation, calling_device);
  delete from private.refused_keys where until <= now();
  with refused as (
    delete from public.conversation_session_keys
    where conversation_id = target_conversation and key_epoch = target_epoch
      and device_id = calling_device and wrapped_key = refused_wrapped_key
    returning created_by_device_id
  )
  insert into private.refused_keys (conversation_id, key_epoch, device_id, giver)
  select target_conversation, target_epoch, calling_device, k.user_id
  from refused join private.device_keys k on k.device_id = created_by_device_id
  on conflict do nothing;
end $$;

create function public.request_conversation_keys(
  target_conversation uuid, target_epoch bigint
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  holders uuid[];
begin
  perform private.require_member(target_conversation);
  holders := private.members(target_conversation);
  -- Another device of one's own may have the key; the only one has not.
  if (select count(*) from public.devices where user_id = me and revoked_at is null) < 2
  then
    holders := array_remove(holders, me);
  end if;
  perform private.announce(holders, 'key_request', jsonb_build_object(
    'conversation_id', target_conversation, 'user_id', me));
end $$;

create function public.advance_conversation_epoch(
  target_conversation uuid, new_epoch bigint
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_member(target_conversation);
  update public.conversations set current_epoch = new_epoch
  where id = target_conversation and current_epoch < new_epoch;
end $$;

grant execute on function
  public.store_conversation_session_keys, public.add_conversation_device_key,
  public.refuse_conversation_key, public.request_conversation_keys,
  public.advance_conversation_epoch
to authenticated;
