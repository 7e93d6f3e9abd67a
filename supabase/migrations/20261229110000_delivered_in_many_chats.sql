-- When many people write at once, a phone says in one request what has come. A chat
-- that the caller has left holds up none of the others.
create function public.mark_delivered_in_chats(target_messages uuid[]) returns void
language sql security definer set search_path = '' as $$
  insert into public.message_receipts as known
    (message_id, user_id, conversation_id, delivered_at)
  select id, private.caller(), conversation_id, now()
  from public.messages
  where id = any (target_messages) and sender_id <> private.caller()
    and conversation_id = any ((select private.my_chats())::uuid[])
  -- Two phones of an account that mark the same messages must not lock each other.
  order by id
  on conflict (message_id, user_id) do update set delivered_at = excluded.delivered_at
  where known.delivered_at is null
$$;
grant execute on function public.mark_delivered_in_chats to authenticated;
