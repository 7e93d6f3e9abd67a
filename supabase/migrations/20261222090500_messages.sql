-- Messages and what people do with them.

create table public.messages (
  id uuid primary key default gen_random_uuid(),
  client_message_id uuid not null,
  conversation_id uuid not null references public.conversations on delete cascade,
  -- Stays when the account goes.
  sender_id uuid not null,
  message_type text not null default 'text' check (message_type in (
    'text', 'image', 'video', 'voice', 'view_once_image', 'view_once_voice',
    'document', 'location', 'poll', 'event', 'checklist', 'game', 'gif', 'sticker',
    'system'
  )),
  content text,
  ciphertext text,
  encryption_version integer not null default 0,
  key_epoch integer not null default 0,
  -- May name a message that is gone or not there yet.
  reply_to_message_id uuid,
  edited_at timestamptz,
  deleted_at timestamptz,
  expires_at timestamptz,
  created_at timestamptz not null,
  unique (conversation_id, client_message_id),
  constraint sealed_or_plain check (
    case when encryption_version > 0 then content is null else ciphertext is null end
  )
);
alter table public.messages enable row level security;
create index messages_by_time on public.messages (conversation_id, created_at);
create index messages_by_sender on public.messages (sender_id);
create index messages_by_expiry on public.messages (expires_at)
  where expires_at is not null;
-- Phones that were away ask for what was edited or deleted since.
create index messages_by_edit on public.messages (conversation_id, edited_at)
  where edited_at is not null;
create index messages_by_deletion on public.messages (conversation_id, deleted_at)
  where deleted_at is not null;

create policy "messages of own chats" on public.messages for select to authenticated
  using (
    conversation_id = any ((select private.my_chats())::uuid[])
    and (expires_at is null or expires_at > now())
  );
create policy "members write" on public.messages for insert to authenticated
  with check (
    sender_id = (select auth.uid())
    and private.is_member(conversation_id, sender_id)
  );
create policy "senders edit and delete" on public.messages for update to authenticated
  using (sender_id = (select auth.uid()));
grant select,
  insert (client_message_id, conversation_id, content, ciphertext, message_type,
    reply_to_message_id, encryption_version, key_epoch, sender_id),
  update (content, ciphertext, edited_at, deleted_at)
  on public.messages to authenticated;

-- In a direct chat a block stops whatever the blocked person writes.
create function private.is_blocked_in(conversation uuid, person uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where c.id = conversation and c.kind = 'direct' and m.user_id <> person
      and private.has_blocked(m.user_id, person)
  )
$$;

-- Phones take 42501 and a broken constraint for final and mark the message as
-- failed. Whatever passes by itself has to be refused in another way.
create function private.check_new_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := auth.uid();
  chat public.conversations;
  own_role text;
  wait interval;
begin
  -- First of all: a message whose answer got lost is adopted by its phone, even
  -- if it would be refused by now.
  if exists (
    select from public.messages
    where conversation_id = new.conversation_id
      and client_message_id = new.client_message_id and sender_id = me
  ) then
    raise unique_violation using message = 'This message has arrived already.';
  end if;

  select role into own_role from public.conversation_members
  where conversation_id = new.conversation_id and user_id = me;
  if own_role is null or new.sender_id <> me or new.message_type = 'system' then
    raise insufficient_privilege using message = 'You can''t write this in this chat.';
  end if;

  -- Held to the end, so that the chat's rules can't change under the message.
  select * into chat from public.conversations
  where id = new.conversation_id for no key update;

  if private.is_blocked_in(chat.id, me) then
    raise insufficient_privilege using message = 'This message can''t be delivered.';
  end if;
  if chat.admins_only_send and own_role = 'member' then
    raise insufficient_privilege using message = 'Only admins can write in this group.';
  end if;
  if new.encryption_version = 0 and chat.encryption_version > 0 then
    raise exception 'This chat is encrypted.' using errcode = 'E2E01';
  end if;

  if chat.slow_mode_seconds > 0 and own_role = 'member' then
    select max(created_at) + make_interval(secs => chat.slow_mode_seconds) - clock_timestamp()
    into wait
    from public.messages
    where conversation_id = chat.id and sender_id = me
      and created_at > clock_timestamp() - make_interval(secs => chat.slow_mode_seconds);
    if wait > interval '0' then
      raise exception 'Slow mode is on. Try again in % seconds.',
        ceil(extract(epoch from wait));
    end if;
  end if;
  return new;
end $$;
create trigger check_new_message before insert on public.messages
  for each row when (current_user = 'authenticated')
  execute function private.check_new_message();

-- Phones catch up from the newest time they know. So a message may never appear
-- with an earlier time than one already seen in its chat: the locked row of the
-- chat gives the times out, one after another.
create function private.stamp_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  lifetime integer;
begin
  update public.conversations
  set updated_at = greatest(clock_timestamp(), updated_at + interval '1 microsecond')
  where id = new.conversation_id
  returning updated_at, disappearing_seconds into new.created_at, lifetime;
  new.expires_at := new.created_at + make_interval(secs => lifetime);
  return new;
end $$;
create trigger stamp_message before insert on public.messages
  for each row execute function private.stamp_message();

create trigger announce_message after insert on public.messages
  for each row execute function private.announce_row('message_insert');

-- A sender's phone edits the text or deletes for everyone; the times are the
-- server's, so that others can ask for what changed since one.
create function private.check_message_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if old.message_type = 'system' then
    raise exception 'This message can''t be changed.';
  end if;
  if old.deleted_at is not null then
    if coalesce(new.content, new.ciphertext) is not null then
      raise exception 'This message was deleted.';
    end if;
    return old;
  end if;
  if new.deleted_at is not null then
    new.content := null;
    new.ciphertext := null;
    new.deleted_at := clock_timestamp();
    new.edited_at := old.edited_at;
    return new;
  end if;
  if (case when old.encryption_version > 0 then new.content else new.ciphertext end)
     is not null then
    raise exception 'An edited message stays as it was: encrypted or not.';
  end if;
  if private.is_blocked_in(old.conversation_id, old.sender_id) then
    raise insufficient_privilege using message = 'This message can''t be delivered.';
  end if;
  new.edited_at := clock_timestamp();
  return new;
end $$;
create trigger check_message_change before update on public.messages
  for each row when (current_user = 'authenticated')
  execute function private.check_message_change();

create table public.message_edits (
  message_id uuid not null references public.messages on delete cascade,
  previous_content text,
  previous_ciphertext text,
  previous_key_epoch integer,
  replaced_at timestamptz not null default clock_timestamp()
);
alter table public.message_edits enable row level security;
create index message_edits_by_message on public.message_edits (message_id, replaced_at);
-- Whoever sees the message sees its history. Not `exists`: that may be planned as
-- a list of everything that the caller can see.
create policy "edits of visible messages" on public.message_edits
  for select to authenticated
  using ((select true from public.messages where id = message_id));
grant select on public.message_edits to authenticated;

create function private.keep_message_history() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if new.deleted_at is not null then
    delete from public.message_edits where message_id = new.id;
  elsif (old.content, old.ciphertext) is distinct from (new.content, new.ciphertext) then
    insert into public.message_edits
      (message_id, previous_content, previous_ciphertext, previous_key_epoch)
    values (new.id, old.content, old.ciphertext, old.key_epoch);
  end if;
  return null;
end $$;
create trigger keep_message_history after update on public.messages
  for each row when (old.* is distinct from new.*)
  execute function private.keep_message_history();
create trigger announce_message_change after update on public.messages
  for each row when (old.* is distinct from new.*)
  execute function private.announce_row('message_update');

-- What happened in a chat, told by the server as a message of the person who did
-- it. Phones act on these, so nobody else may write them.
create function private.write_system_message(
  conversation uuid, actor uuid, happening jsonb
) returns void
language sql security definer set search_path = '' as $$
  insert into public.messages
    (conversation_id, client_message_id, sender_id, message_type, content)
  values (conversation, gen_random_uuid(), actor, 'system', happening::text)
$$;

create table public.message_receipts (
  message_id uuid not null references public.messages on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  delivered_at timestamptz,
  read_at timestamptz,
  primary key (message_id, user_id)
);
alter table public.message_receipts enable row level security;
create index message_receipts_by_reading on public.message_receipts (user_id, read_at);
create policy "own receipts and those of own messages" on public.message_receipts
  for select to authenticated
  using (
    (select auth.uid()) in (
      user_id, (select sender_id from public.messages where id = message_id)
    )
  );
grant select on public.message_receipts to authenticated;

create function private.announce_receipt() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
begin
  perform private.announce(array[m.sender_id], 'receipt', to_jsonb(new))
  from public.messages m where m.id = new.message_id;
  return null;
end $$;
create trigger announce_receipt after insert or update on public.message_receipts
  for each row execute function private.announce_receipt();

create function private.mark_messages(conversation uuid, ids uuid[], as_read boolean)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  perform private.require_member(conversation);
  insert into public.message_receipts as known
    (message_id, user_id, conversation_id, delivered_at, read_at)
  select id, me, conversation, now(), case when as_read then now() end
  from public.messages
  where id = any (ids) and conversation_id = conversation and sender_id <> me
  -- Two phones of an account that mark the same messages must not lock each other.
  order by id
  on conflict (message_id, user_id) do update set
    delivered_at = coalesce(known.delivered_at, excluded.delivered_at),
    read_at = coalesce(known.read_at, excluded.read_at)
  where known.delivered_at is null or (as_read and known.read_at is null);
end $$;

create function public.mark_messages_delivered(
  target_conversation uuid, target_messages uuid[]
) returns void
language sql security definer set search_path = '' as $$
  select private.mark_messages(target_conversation, target_messages, false)
$$;

create function public.mark_messages_read(
  target_conversation uuid, target_messages uuid[]
) returns void
language sql security definer set search_path = '' as $$
  select private.mark_messages(
    target_conversation, target_messages,
    private.privacy_choice(private.caller(), 'read_receipts') is distinct from 'false')
$$;

create table public.message_reactions (
  message_id uuid not null references public.messages on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  emoji text not null check (char_length(emoji) between 1 and 64),
  created_at timestamptz not null default now(),
  primary key (message_id, user_id, emoji)
);
alter table public.message_reactions enable row level security;
create index message_reactions_by_user on public.message_reactions (user_id);
create index message_reactions_by_chat
  on public.message_reactions (conversation_id, created_at);
create policy "reactions in own chats" on public.message_reactions
  for select to authenticated
  using (conversation_id = any ((select private.my_chats())::uuid[]));
grant select on public.message_reactions to authenticated;

create function public.toggle_message_reaction(target_message uuid, target_emoji text)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat uuid := (
    select conversation_id from public.messages
    where id = target_message and deleted_at is null
  );
  change text := 'DELETE';
begin
  if chat is null or not private.is_member(chat, me) then
    raise exception 'This message is gone.';
  end if;
  delete from public.message_reactions
  where message_id = target_message and user_id = me and emoji = target_emoji;
  if not found then
    if private.is_blocked_in(chat, me) then
      raise insufficient_privilege using message = 'This reaction can''t be delivered.';
    end if;
    insert into public.message_reactions (message_id, user_id, conversation_id, emoji)
    values (target_message, me, chat, target_emoji)
    on conflict do nothing;
    change := 'INSERT';
  end if;
  perform private.announce(private.members(chat), 'reaction', jsonb_build_object(
    'op', change,
    'row', jsonb_build_object(
      'message_id', target_message, 'user_id', me,
      'conversation_id', chat, 'emoji', target_emoji)));
end $$;

create table public.view_once_opens (
  message_id uuid not null references public.messages on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null default auth.uid() references auth.users on delete cascade,
  opened_at timestamptz not null default now(),
  primary key (message_id, user_id)
);
alter table public.view_once_opens enable row level security;
create index view_once_opens_by_user on public.view_once_opens (user_id);
create policy "own openings and those of own messages" on public.view_once_opens
  for select to authenticated
  using (
    (select auth.uid()) in (
      user_id, (select sender_id from public.messages where id = message_id)
    )
  );
create policy "receivers open" on public.view_once_opens for insert to authenticated
  with check (
    user_id = (select auth.uid())
    and exists (
      select from public.messages m
      where m.id = message_id and m.conversation_id = view_once_opens.conversation_id
        and m.sender_id <> (select auth.uid())
        and m.message_type in ('view_once_image', 'view_once_voice')
    )
  );
grant select, insert (message_id, conversation_id)
  on public.view_once_opens to authenticated;

create function private.announce_opening() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
begin
  perform private.announce(
    array[m.sender_id], 'view_once_opened',
    jsonb_build_object('message_id', new.message_id, 'opened_at', new.opened_at))
  from public.messages m where m.id = new.message_id;
  return null;
end $$;
create trigger announce_opening after insert on public.view_once_opens
  for each row execute function private.announce_opening();

grant execute on function
  public.mark_messages_delivered, public.mark_messages_read,
  public.toggle_message_reaction
to authenticated;
