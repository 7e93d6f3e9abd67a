-- What people do together in a chat: polls, events, lists and games. Phones reach these only
-- by procedures. The first table knows what all have in common; each kind adds its own.

create table private.chat_items (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  -- Of the message that shows it, which comes later.
  client_message_id uuid not null,
  created_by uuid not null,
  created_at timestamptz not null default now(),
  unique (conversation_id, client_message_id, created_by)
);
alter table private.chat_items enable row level security;
create index chat_items_by_creator on private.chat_items (created_by, created_at);

create view private.my_items as
select i.* from private.chat_items i
join public.conversation_members m
  on m.conversation_id = i.conversation_id and m.user_id = auth.uid();

-- Who may write in the chat may do this. Phones ask again after a lost answer, and then the
-- item is there already.
create function private.add_item(
  chat uuid, client_message uuid, out id uuid, out is_new boolean
)
language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  me uuid := private.caller();
begin
  perform private.require_member(chat);
  insert into private.chat_items (conversation_id, client_message_id, created_by)
  values (chat, client_message, me)
  on conflict do nothing
  returning chat_items.id into add_item.id;
  is_new := found;
  if not is_new then
    select i.id into add_item.id from private.chat_items i
    where conversation_id = chat and client_message_id = client_message
      and created_by = me;
    return;
  end if;
  if private.is_blocked_in(chat, me) then
    raise insufficient_privilege using message = 'This can''t be delivered.';
  end if;
  if exists (
    select from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where c.id = chat and c.admins_only_send and m.user_id = me and m.role = 'member'
  ) then
    raise insufficient_privilege using message = 'Only admins can write in this group.';
  end if;
  if (
    select count(*) from private.chat_items
    where created_by = me and created_at > now() - interval '1 day'
  ) > 200 then
    raise exception 'You can start at most 200 polls, events, lists and games a day.';
  end if;
end $$;

-- Before every change: what several people do in the same moment happens one after the other.
-- False when the caller has no such item.
create function private.open_item(item uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat uuid;
begin
  select conversation_id into chat from private.chat_items
  where id = item for no key update;
  if chat is null or not private.is_member(chat, me) then
    return false;
  end if;
  if private.is_blocked_in(chat, me) then
    raise insufficient_privilege using message = 'You can''t change this now.';
  end if;
  return true;
end $$;

-- An item ends with its message.
create function private.delete_shown_item() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from private.chat_items
  where conversation_id = old.conversation_id
    and client_message_id = old.client_message_id and created_by = old.sender_id;
  return null;
end $$;
create trigger delete_item_of_removed_message after delete on public.messages
  for each row when (old.message_type in ('poll', 'event', 'checklist', 'game'))
  execute function private.delete_shown_item();
create trigger delete_item_of_deleted_message after update on public.messages
  for each row when (
    old.deleted_at is null and new.deleted_at is not null
    and old.message_type in ('poll', 'event', 'checklist', 'game')
  )
  execute function private.delete_shown_item();

-- Those whose message never came. The older ones have been looked at before.
select cron.schedule('clear unshown items', '53 3 * * *', $$
  delete from private.chat_items i
  where created_at between now() - interval '40 days' and now() - interval '30 days'
    and not exists (
      select from public.messages m
      where m.conversation_id = i.conversation_id
        and m.client_message_id = i.client_message_id
        and m.sender_id = i.created_by and m.deleted_at is null
    )
$$);
