-- Nobody can remove the owner of a group, or take it over. So where only banned people
-- lead one, whoever would inherit it becomes an admin. The owner stays its owner, as a
-- ban can be lifted.
create function private.help_groups_of(person uuid) returns void
language sql security definer set search_path = '' as $$
  update public.conversation_members m set role = 'admin'
  from (
    select distinct on (conversation_id) conversation_id, user_id
    from public.conversation_members
    where conversation_id in (
      select conversation_id from public.conversation_members
      where user_id = person and role <> 'member'
    ) and not private.is_banned(user_id)
    order by conversation_id, role = 'member', joined_at, user_id
  ) heir
  where m.conversation_id = heir.conversation_id and m.user_id = heir.user_id
    and m.role = 'member'
$$;

create or replace function public.admin_ban_user(target uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_admin();
  if target = auth.uid() then
    raise exception 'You can''t ban yourself.';
  end if;
  if exists (select from private.app_admins where user_id = target) then
    raise exception 'Administrators can''t be banned.';
  end if;
  -- Whoever claims the account or deletes it at this moment begins with it, too.
  perform from private.profiles where id = target for no key update;
  if not found then
    raise exception 'This account doesn''t exist any more.';
  end if;
  -- The hosted sign-in service can't read `infinity`.
  update auth.users set banned_until = '2999-12-31' where id = target;
  -- Push tokens and live locations go with them.
  perform private.end_sessions(
    array(select id from auth.sessions where user_id = target), 'banned');
  update public.devices set revoked_at = now()
  where user_id = target and revoked_at is null;
  -- Each phone looks for itself, also one that has no device yet.
  perform private.announce(array[target], 'device_revoked', '{"device_id": null}');
  perform private.end_calls_of(target);
  perform private.help_groups_of(target);
  delete from public.statuses where author_id = target;
  update public.user_reports set state = 'resolved'
  where reported_user_id = target and state = 'open';
end $$;
