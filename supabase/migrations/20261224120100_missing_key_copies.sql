-- In a large group a key must not cost every phone a request for each device. The server
-- says which copies are missing, takes many at once, and asks only a few for a key.

alter table public.devices add keys_changed_at timestamptz;
update public.devices set keys_changed_at = created_at
where identity_kx_public_key is not null;

create function private.note_key_change() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.keys_changed_at := clock_timestamp();
  return new;
end $$;
create trigger note_key_change before update on public.devices
  for each row when (
    (old.identity_signing_public_key, old.identity_kx_public_key, old.identity_kx_signature)
    is distinct from
    (new.identity_signing_public_key, new.identity_kx_public_key, new.identity_kx_signature)
  )
  execute function private.note_key_change();

-- The other devices that lack keys of the caller's encrypted chats, or of one of them.
-- Without a chat it looks closer only where the present key is missing or a device or
-- person came or changed since the given time, and names these also when they lack
-- nothing: phones take note of devices.
create function public.list_missing_keys(
  calling_device uuid, target_conversation uuid default null,
  changed_since timestamptz default null
) returns table (
  device_id uuid, user_id uuid, platform text, identity_signing_public_key text,
  identity_kx_public_key text, identity_kx_signature text,
  conversation_id uuid, missing_epochs bigint[]
)
language sql stable security definer set search_path = '' as $$
  with candidates as materialized (
    select c.id as chat, d.id as device
    from public.conversation_members mine
    join public.conversations c on c.id = mine.conversation_id
    join public.conversation_members m on m.conversation_id = c.id
    join public.devices d on d.user_id = m.user_id
    where mine.user_id = private.caller() and c.encryption_version > 0
      and d.id <> calling_device and d.revoked_at is null
      and d.identity_kx_public_key is not null
      and case when target_conversation is not null then c.id = target_conversation
        else changed_since is null
          -- Its row may have come into sight a little later.
          or greatest(d.keys_changed_at, m.joined_at) > changed_since - interval '1 minute'
          or not exists (
            select from public.conversation_session_keys k
            where k.conversation_id = c.id and k.key_epoch = c.current_epoch
              and k.device_id = d.id
          )
        end
  ), gaps as (
    select chat, device, array(
      select e.key_epoch from private.key_epochs e
      where e.conversation_id = chat
        and not exists (
          select from public.conversation_session_keys k
          where k.conversation_id = chat and k.key_epoch = e.key_epoch
            and k.device_id = device
        )
        and not exists (
          select from private.refused_keys r
          where r.conversation_id = chat and r.key_epoch = e.key_epoch
            and r.device_id = device and r.giver = auth.uid() and r.until > now()
        )
      order by e.key_epoch
    ) as epochs
    from candidates
  )
  -- A device that lacks nothing is named once, not for each chat.
  select distinct on (d.id, case when epochs <> '{}' then chat end)
    d.id, d.user_id, d.platform, d.identity_signing_public_key,
    d.identity_kx_public_key, d.identity_kx_signature, chat, epochs
  from gaps join public.devices d on d.id = device
  where epochs <> '{}' or target_conversation is null
$$;

-- Copies of any chats and for any devices. Returns how many were missing: others may
-- have been faster, and whoever left meanwhile gets none.
create function public.add_conversation_keys(calling_device uuid, copies jsonb)
returns integer
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  added integer;
begin
  if not exists (
    select from public.devices
    where id = calling_device and user_id = me and revoked_at is null
  ) then
    raise exception 'This device is not registered for your account.';
  end if;
  insert into public.conversation_session_keys (
    conversation_id, key_epoch, device_id, wrapped_key, signature,
    created_by_device_id, key_check
  )
  select e.conversation_id, e.key_epoch, d.id, c.wrapped_key, c.signature,
    calling_device, e.key_check
  from jsonb_to_recordset(copies) c (
    conversation_id uuid, key_epoch bigint, device_id uuid, wrapped_key text,
    signature text
  )
  join public.conversation_members mine
    on mine.conversation_id = c.conversation_id and mine.user_id = me
  join private.key_epochs e
    on e.conversation_id = c.conversation_id and e.key_epoch = c.key_epoch
  join public.devices d on d.id = c.device_id and d.revoked_at is null
  join public.conversation_members m
    on m.conversation_id = c.conversation_id and m.user_id = d.user_id
  where not exists (
    select from private.refused_keys r
    where r.conversation_id = c.conversation_id and r.key_epoch = c.key_epoch
      and r.device_id = c.device_id and r.giver = me and r.until > now()
  )
  on conflict do nothing;
  get diagnostics added = row_count;
  return added;
end $$;

-- Each device hears once of all the copies that came for it together.
drop trigger announce_session_key on public.conversation_session_keys;
create or replace function private.announce_session_key() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.announce(array[user_id], 'session_key', jsonb_build_object(
    'conversation_id', conversation_id, 'device_id', device_id))
  from (
    select distinct n.conversation_id, n.device_id, d.user_id
    from arrivals n join public.devices d on d.id = n.device_id
  ) receivers;
  return null;
end $$;
create trigger announce_session_keys after insert on public.conversation_session_keys
  referencing new table as arrivals
  for each statement execute function private.announce_session_key();

drop function public.list_device_marks, public.add_conversation_device_key;

-- Who is asked for a key: those who hold the present one and were here last, and some
-- by chance, as these may not answer.
create function private.key_givers(conversation uuid, asking uuid) returns uuid[]
language sql volatile security definer set search_path = '' as $$
  with givers as (
    select m.user_id, row_number() over (order by exists (
        select from public.conversation_session_keys k
        join public.devices d on d.id = k.device_id
        where k.conversation_id = conversation and k.key_epoch = c.current_epoch
          and d.user_id = m.user_id
      ) desc, a.last_seen_at desc nulls last) as place
    from public.conversation_members m
    join public.conversations c on c.id = m.conversation_id
    left join private.user_activity a on a.user_id = m.user_id
    where m.conversation_id = conversation and m.user_id <> asking
      -- From these nothing is taken at the moment.
      and not exists (
        select from private.refused_keys r join public.devices d on d.id = r.device_id
        where r.conversation_id = conversation and r.giver = m.user_id
          and d.user_id = asking and r.until > now()
      )
  )
  select array_agg(user_id) from (
    select user_id from givers order by place > 5, random() limit 8
  ) chosen
$$;

-- True: a copy is there. False: others were asked. Null: whoever has just added this
-- person to the group is handing the keys over, so nobody is asked yet.
create or replace function public.request_conversation_keys(
  target_conversation uuid, target_epoch bigint, calling_device uuid
) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  holders uuid[];
begin
  perform private.require_member(target_conversation);
  if exists (
    select from public.conversation_session_keys k
    join public.devices d on d.id = k.device_id
    where k.conversation_id = target_conversation and k.key_epoch = target_epoch
      and d.id = calling_device and d.user_id = me
  ) then
    return true;
  end if;
  if exists (
    select from public.conversation_members m
    join private.key_epochs e using (conversation_id)
    where m.conversation_id = target_conversation and m.user_id = me
      and e.key_epoch = target_epoch and m.joined_at > e.made_at
      and m.joined_at > now() - interval '10 seconds'
  ) then
    return null;
  end if;
  holders := private.key_givers(target_conversation, me);
  -- Another device of one's own may have the key; the only one has not.
  if (select count(*) from public.devices where user_id = me and revoked_at is null) > 1
  then
    holders := holders || me;
  end if;
  perform private.announce(holders, 'key_request', jsonb_build_object(
    'conversation_id', target_conversation, 'user_id', me));
  return false;
end $$;

create or replace function public.address_push(
  sender uuid, target_conversation uuid, push_kind text, target_message uuid
) returns jsonb
language plpgsql volatile security definer set search_path = '' as $$
declare
  chat public.conversations;
  is_message constant boolean := push_kind = 'message';
  receivers uuid[];
begin
  if not private.is_member(target_conversation, sender)
    or is_message and not exists (
      select from public.messages
      where id = target_message and conversation_id = target_conversation
        and sender_id = sender and message_type <> 'system'
    )
  then
    return null;
  end if;
  select * into chat from public.conversations where id = target_conversation;
  receivers := case when is_message then private.members(chat.id)
    else private.key_givers(chat.id, sender) end;
  return jsonb_build_object(
    'title', concat_ws(' · ',
      (select coalesce(display_name, username) from private.profiles where id = sender),
      chat.title),
    'targets', (
      select coalesce(jsonb_agg(jsonb_build_object('user_id', t.user_id, 'token', t.token)), '[]')
      from public.conversation_members m
      join public.device_push_tokens t using (user_id)
      left join public.user_settings s using (user_id)
      where m.conversation_id = chat.id and m.user_id <> sender
        and m.user_id = any (receivers)
        and not private.has_blocked(m.user_id, sender)
        -- Pushes that only wake the app make no sound to be spared from.
        and (not is_message or (
          coalesce(m.muted_until <= now(), true)
          and coalesce(s.notifications ->> case chat.kind
            when 'group' then 'groups' else 'messages' end, 'true') <> 'false'
        ))
    ));
end $$;

grant execute on function
  public.list_missing_keys, public.add_conversation_keys
to authenticated;
