-- Right after a rush phones hear their inbox again long before the channel of calls.
create function private.announce_call() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.announce(
    array[new.callee_id], 'call_invite', jsonb_build_object('call_id', new.id));
  return null;
end $$;
create trigger announce_call after insert on public.call_invitations
  for each row when (new.callee_id is not null) execute function private.announce_call();
