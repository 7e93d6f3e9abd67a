-- Who had written to whom before that was noted. With years of messages this takes minutes:
-- so apart from the trigger for new ones, as nobody could write meanwhile, and one by one,
-- as some accounts end meanwhile.
do $$
declare
  talk record;
begin
  for talk in
    select conversation_id as chat, created_by as person
    from private.direct_chats join public.conversations on id = conversation_id
    union
    select conversation_id, sender_id
    from private.direct_chats join public.messages using (conversation_id)
    where message_type <> 'system'
  loop
    perform private.acquaint(talk.person, talk.chat);
  end loop;
end $$;
