-- Every copy of a broadcast stays in the database for days. What goes to many is small,
-- and what changes many rows at once isn't told row by row.

-- A photo's preview is nearly all of its row. To more than a few the row goes without
-- `thumbnail`: not null, as for a file that has none, but left out. Phones read the row.
create or replace function private.announce_row() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  payload jsonb := to_jsonb(new);
  chat_id uuid := coalesce(payload ->> 'conversation_id', payload ->> 'id');
  recipients uuid[] := private.members(chat_id);
begin
  if cardinality(recipients) > 10 then
    payload := payload - 'thumbnail';
  end if;
  perform private.announce(recipients, tg_argv[0], payload);
  return null;
end $$;

-- Only what people change themselves. Of all else phones learn when they catch up.
drop trigger announce_message_change on public.messages;
create trigger announce_message_change after update on public.messages
  for each row when (current_user = 'authenticated' and old.* is distinct from new.*)
  execute function private.announce_row('message_update');

create or replace function public.delete_own_account() returns void
language plpgsql security definer set search_path = '' set statement_timeout = '5min' as $$
declare
  me uuid := private.caller();
  group_id uuid;
  direct_chats uuid[];
begin
  for group_id in
    select c.id from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where m.user_id = me and c.kind = 'group'
    order by c.id for update of c
  loop
    perform private.leave_group(group_id, me);
  end loop;
  -- Groups keep the pictures that they show; what none shows is a leftover.
  insert into private.objects_to_remove
  select bucket_id, name from storage.objects
  where name like me || '/%' and not (bucket_id = 'avatars' and name like '%/group-%')
  on conflict do nothing;
  direct_chats := private.my_chats();
  delete from auth.users where id = me;
  -- The last one out takes the chat along.
  delete from public.conversations
  where id = any (direct_chats) and private.members(id) is null;
  -- Deleted, not removed: other phones have to drop the texts too. What the server
  -- wrote in this person's name, such as "left", has to stay for them. It comes last:
  -- phones ask for deletions since the time of the newest that they know, less a minute,
  -- so these must be there for them soon after their time.
  update public.messages
  set content = null, ciphertext = null, deleted_at = clock_timestamp()
  where sender_id = me and deleted_at is null and message_type <> 'system';
end $$;
