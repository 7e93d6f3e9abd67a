-- Realtime channels. A policy for select lets people listen, one for insert lets
-- them send; only the server sends to an inbox.

create policy "listen to own channels" on realtime.messages for select to authenticated
  using (
    (select realtime.topic()) in (
      'inbox:' || (select auth.uid()),
      'account:' || (select auth.uid()),
      'account-changes:' || (select auth.uid())
    )
  );
create policy "tell own phones" on realtime.messages for insert to authenticated
  with check ((select realtime.topic()) = 'account:' || (select auth.uid()));

-- The phone opens these as ordinary channels so far; the rules stand ready for the
-- day when it asks for private ones.
create policy "listen in own chats" on realtime.messages for select to authenticated
  using (
    split_part((select realtime.topic()), ':', 1)
      in ('conversation-presence', 'conversation-changes')
    and split_part((select realtime.topic()), ':', 2)
      = any ((select private.my_chats())::text[])
  );
create policy "show presence in own chats" on realtime.messages
  for insert to authenticated
  with check (
    split_part((select realtime.topic()), ':', 1) = 'conversation-presence'
    and split_part((select realtime.topic()), ':', 2)
      = any ((select private.my_chats())::text[])
  );

-- While a phone can't join its inbox, it follows these tables. Not what is deleted:
-- of a row that is gone nobody can tell who was allowed to read it, so everybody who
-- follows the table would be told.
alter publication supabase_realtime set (publish = 'insert, update');
alter publication supabase_realtime add table
  public.conversations, public.conversation_members, public.messages,
  public.message_receipts, public.message_reactions, public.attachments;
