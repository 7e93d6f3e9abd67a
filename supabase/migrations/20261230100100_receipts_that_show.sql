-- A sender's phone shows whether anybody has a message and whether anybody has read it.
-- In a large group the receipts of all others were most of what the service has to carry.
-- Two that come at the same moment may both be told.
create or replace function private.announce_receipt() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
begin
  perform private.announce(array[m.sender_id], 'receipt', to_jsonb(new))
  from public.messages m
  where m.id = new.message_id and private.is_member(m.conversation_id, m.sender_id)
    and not exists (
      select from public.message_receipts other
      where other.message_id = new.message_id and other.user_id <> new.user_id
        and (new.read_at is null or other.read_at is not null)
    );
  return null;
end $$;
