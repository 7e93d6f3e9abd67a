-- Who is in a chat and who writes is for its members alone, and in a direct chat not
-- for somebody whom the other has blocked. Realtime asks when a phone joins, and again
-- whenever it shows a new sign-in, which is every hour at the latest.
create function private.shares_presence(topic text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.conversation_members
    where user_id = auth.uid() and topic = 'conversation-presence:' || conversation_id
      and not private.is_blocked_in(conversation_id, user_id)
  )
$$;
grant execute on function private.shares_presence to authenticated;

create policy "see presence in own chats" on realtime.messages for select to authenticated
  using (private.shares_presence((select realtime.topic())));
alter policy "show presence in own chats" on realtime.messages
  with check (private.shares_presence((select realtime.topic())));
alter policy "listen in own chats" on realtime.messages using (
  split_part((select realtime.topic()), ':', 1) = 'conversation-changes'
  and split_part((select realtime.topic()), ':', 2)
    = any ((select private.my_chats())::text[])
);
