-- Whoever keeps a list of a group's people has to know whether somebody came or went.
create or replace function private.announce_membership() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  member public.conversation_members := coalesce(new, old);
  concerned uuid[] := array[member.user_id];
begin
  -- How long somebody mutes a chat is nobody else's business.
  if tg_op = 'DELETE' then
    concerned := concerned || private.members(member.conversation_id);
  elsif new.role <> old.role then
    concerned := private.members(member.conversation_id);
  end if;
  perform private.announce(
    concerned, 'membership_change', jsonb_build_object('op', tg_op, 'row', member));
  return null;
end $$;
