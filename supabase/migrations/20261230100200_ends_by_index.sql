-- When a chat, an account or a device ends, the database looks for what hangs on it.
-- Without these it reads the whole table: the last person of an old group couldn't leave.
create index message_receipts_by_chat on public.message_receipts (conversation_id);
create index view_once_opens_by_chat on public.view_once_opens (conversation_id);
create index client_errors_by_user on public.client_errors (user_id);
create index key_allowances_by_user on private.key_allowances (user_id);
create index refused_keys_by_device on private.refused_keys (device_id);

-- For the hourly job: most files have long gone from the storage.
create index attachments_stored on public.attachments (created_at)
  where storage_deleted_at is null;
