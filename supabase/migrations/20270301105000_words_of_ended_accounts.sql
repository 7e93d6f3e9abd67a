-- Whoever had a chat open went on reading the words of an account that had ended, until
-- their phone next caught up. Its members hear of each departure anyway, and now also that
-- the account has ended: phones delete its words by themselves. So nobody is told once
-- more, and no group comes to ask.
create or replace function private.announce_membership() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  member public.conversation_members := coalesce(new, old);
  concerned uuid[] := array[member.user_id];
  payload jsonb := jsonb_build_object('op', tg_op, 'row', member);
begin
  -- How long somebody mutes a chat is nobody else's business.
  if tg_op = 'DELETE' then
    concerned := concerned || private.members(member.conversation_id);
    if exists (select from private.ended_accounts where id = member.user_id) then
      payload := payload || '{"ended": true}';
    end if;
  elsif new.role <> old.role then
    concerned := private.members(member.conversation_id);
  end if;
  perform private.announce(concerned, 'membership_change', payload);
  return null;
end $$;

-- As before, but the end is noted first, for those who are told of it.
create or replace function private.end_account() returns void
language plpgsql security definer set search_path = '' set statement_timeout = '5min' as $$
declare
  me uuid := private.caller();
  group_id uuid;
  direct_chats uuid[];
begin
  insert into private.ended_accounts (id) values (me) on conflict do nothing;
  for group_id in
    select c.id from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where m.user_id = me and c.kind = 'group'
    order by c.id for update of c
  loop
    perform private.leave_group(group_id, me);
  end loop;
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
