-- Whoever is out of a chat changes nothing in it any more and hears nothing of it, also
-- of what they wrote there themselves.

alter policy "senders edit and delete" on public.messages using (
  sender_id = (select auth.uid())
  and conversation_id = any ((select private.my_chats())::uuid[])
);

alter policy "remove own chat files" on storage.objects using (
  bucket_id in ('chat-media', 'documents', 'voice-notes')
  and (storage.foldername(name))[1] = (select auth.uid())::text
  and (storage.foldername(name))[2] = any ((select private.my_chats())::text[])
);

create or replace function private.announce_receipt() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
begin
  perform private.announce(array[m.sender_id], 'receipt', to_jsonb(new))
  from public.messages m
  where m.id = new.message_id and private.is_member(m.conversation_id, m.sender_id);
  return null;
end $$;

create or replace function private.announce_opening() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
begin
  perform private.announce(
    array[m.sender_id], 'view_once_opened',
    jsonb_build_object('message_id', new.message_id, 'opened_at', new.opened_at))
  from public.messages m
  where m.id = new.message_id and private.is_member(m.conversation_id, m.sender_id);
  return null;
end $$;
