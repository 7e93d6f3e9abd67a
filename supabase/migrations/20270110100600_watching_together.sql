-- The same people steer a video together. Realtime asks as seldom as before: phones have to
-- leave by themselves when their person is out of the chat.
create or replace function private.shares_presence(topic text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.conversation_members
    where user_id = auth.uid()
      and topic in (
        'conversation-presence:' || conversation_id, 'watch-together:' || conversation_id
      )
      and not private.is_blocked_in(conversation_id, user_id)
  )
$$;
