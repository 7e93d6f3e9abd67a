-- A direct chat in which nobody has written yet still counts as new after such a
-- note: phones don't list a chat that somebody else only opened.
create or replace function private.write_system_message(
  conversation uuid, actor uuid, happening jsonb
) returns void
language sql security definer set search_path = '' as $$
  insert into public.messages
    (conversation_id, client_message_id, sender_id, message_type, content)
  values (conversation, gen_random_uuid(), actor, 'system', happening::text);
  update public.conversations set created_at = updated_at
  where id = conversation and kind = 'direct' and not exists (
    select from public.messages
    where conversation_id = conversation and message_type <> 'system'
  );
$$;
