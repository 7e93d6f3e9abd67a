-- What others need of a device comes from list_conversation_member_devices and
-- get_device_identities. The rest tells when somebody used which phone.
drop policy "devices of chat partners" on public.devices;
drop function private.chat_partners();
