-- A copy is announced once. A device that missed it, and asks for the key, learns
-- that the copy is there; nobody else has to be asked then.
drop function public.request_conversation_keys;
create function public.request_conversation_keys(
  target_conversation uuid, target_epoch bigint, calling_device uuid
) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  holders uuid[];
begin
  perform private.require_member(target_conversation);
  if exists (
    select from public.conversation_session_keys k
    join public.devices d on d.id = k.device_id
    where k.conversation_id = target_conversation and k.key_epoch = target_epoch
      and d.id = calling_device and d.user_id = me
  ) then
    return true;
  end if;
  holders := private.members(target_conversation);
  -- Another device of one's own may have the key; the only one has not.
  if (select count(*) from public.devices where user_id = me and revoked_at is null) < 2
  then
    holders := array_remove(holders, me);
  end if;
  perform private.announce(holders, 'key_request', jsonb_build_object(
    'conversation_id', target_conversation, 'user_id', me));
  return false;
end $$;
grant execute on function public.request_conversation_keys to authenticated;
