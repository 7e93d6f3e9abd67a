-- An edit is one more way to say something, and bound by the rules of the group:
-- where only admins write, nobody else turns an old message into a new one. In slow
-- mode the newest of its kind may still be put right. Deleting is always allowed.
create or replace function private.check_message_change() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  chat public.conversations;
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

  -- Empty for owners and admins.
  select c.* into chat from public.conversations c
  join public.conversation_members m on m.conversation_id = c.id
  where c.id = old.conversation_id and m.user_id = old.sender_id and m.role = 'member';
  if chat.admins_only_send then
    raise insufficient_privilege using message = 'Only admins can write in this group.';
  end if;
  if chat.slow_mode_seconds > 0 and exists (
    select from public.messages
    where conversation_id = old.conversation_id and created_at > old.created_at
      and sender_id = old.sender_id and message_type = old.message_type
  ) then
    raise insufficient_privilege using
      message = 'In slow mode only your newest message can be edited.';
  end if;
  new.edited_at := clock_timestamp();
  return new;
end $$;
