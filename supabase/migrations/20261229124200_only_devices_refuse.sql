-- Only the device itself can say that its copy is of no use: a linked computer took the
-- phone's away before it had read them.
create or replace function public.refuse_conversation_key(
  target_conversation uuid, target_epoch bigint, calling_device uuid,
  refused_wrapped_key text
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_own_device(target_conversation, calling_device);
  if not exists (
    select from public.devices
    where id = calling_device and auth_session_id = auth.jwt() ->> 'session_id'
  ) then
    raise insufficient_privilege using message = 'This device has a session of its own.';
  end if;
  delete from private.refused_keys where until <= now();
  with refused as (
    delete from public.conversation_session_keys
    where conversation_id = target_conversation and key_epoch = target_epoch
      and device_id = calling_device and wrapped_key = refused_wrapped_key
    returning created_by_device_id
  )
  insert into private.refused_keys (conversation_id, key_epoch, device_id, giver)
  select target_conversation, target_epoch, calling_device, k.user_id
  from refused join private.device_keys k on k.device_id = created_by_device_id
  on conflict do nothing;
end $$;
