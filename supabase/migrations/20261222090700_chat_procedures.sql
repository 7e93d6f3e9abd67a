-- Making chats, running groups, and presence. Screens show the refusals.

create function private.name_of(person uuid) returns text
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select coalesce(username, display_name) from private.profiles where id = person),
    'Someone')
$$;

create function public.create_direct_conversation(other_user uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  chat uuid := gen_random_uuid();
begin
  if other_user = me then
    raise exception 'You can''t start a chat with yourself.';
  end if;
  perform private.require_person(other_user);
  if (private.has_blocked(me, other_user) or private.has_blocked(other_user, me))
    and not exists (
      select from private.direct_chats
      where user_a = least(me, other_user) and user_b = greatest(me, other_user)
    )
  then
    raise exception 'You can''t start a chat with this person.';
  end if;

  insert into private.direct_chats
  values (least(me, other_user), greatest(me, other_user), chat)
  on conflict (user_a, user_b) do nothing;
  if not found then
    return (
      select conversation_id from private.direct_chats
      where user_a = least(me, other_user) and user_b = greatest(me, other_user)
    );
  end if;
  insert into public.conversations (id, kind, created_by) values (chat, 'direct', me);
  insert into public.conversation_members (conversation_id, user_id)
  values (chat, me), (chat, other_user);
  return chat;
end $$;

-- Locks the group, so that roles can't change under what is about to happen, and
-- answers the caller's role in it.
create function private.open_group(group_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_member(group_id);
  perform from public.conversations where id = group_id and kind = 'group' for update;
  if not found then
    raise exception 'This is not a group.';
  end if;
  return (
    select role from public.conversation_members
    where conversation_id = group_id and user_id = auth.uid()
  );
end $$;

create function private.open_group_as_admin(group_id uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  own_role text := private.open_group(group_id);
begin
  if own_role = 'member' then
    raise exception 'Only group admins can do this.';
  end if;
  return own_role;
end $$;

create function private.refuse_unwilling(people uuid[]) returns void
language plpgsql stable security definer set search_path = '' as $$
declare
  person uuid;
begin
  foreach person in array people loop
    if not exists (select from private.profiles where id = person) then
      raise exception 'One of these people is not here any more.';
    end if;
    if not private.allows(person, auth.uid(), 'who_can_add_to_groups') then
      raise exception 'The settings of % don''t let you add them to groups.',
        (select coalesce(display_name, username, 'this person')
         from private.profiles where id = person);
    end if;
  end loop;
end $$;

create function private.check_title(title text) returns text
language plpgsql immutable set search_path = '' as $$
begin
  if coalesce(char_length(trim(title)), 0) not between 1 and 80 then
    raise exception 'A group name has 1 to 80 characters.';
  end if;
  return trim(title);
end $$;

create function public.create_group_conversation(group_title text, member_ids uuid[])
returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  others uuid[] := array(
    select distinct id from unnest(member_ids) id where id <> me
  );
  chat uuid;
begin
  if others = '{}' then
    raise exception 'Please choose at least one other person.';
  end if;
  perform private.refuse_unwilling(others);
  insert into public.conversations (kind, title, created_by)
  values ('group', private.check_title(group_title), me)
  returning id into chat;
  insert into public.conversation_members (conversation_id, user_id, role)
  select chat, me, 'owner'
  union all
  select chat, id, 'member' from unnest(others) id;
  return chat;
end $$;

create function public.add_group_member(group_id uuid, member_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.open_group_as_admin(group_id);
  if private.is_member(group_id, member_id) then
    raise exception '% is in this group already.', private.name_of(member_id);
  end if;
  perform private.refuse_unwilling(array[member_id]);
  insert into public.conversation_members (conversation_id, user_id)
  values (group_id, member_id);
  perform private.write_system_message(group_id, auth.uid(), jsonb_build_object(
    'event', 'member_added', 'target_username', private.name_of(member_id)));
end $$;

-- Somebody leaves by themself. Phones make a new key when they read of it. An
-- owner passes the group on; the last one out takes it along.
create function private.leave_group(group_id uuid, person uuid) returns text
language plpgsql security definer set search_path = '' as $$
declare
  was_owner boolean;
begin
  delete from public.conversation_members
  where conversation_id = group_id and user_id = person
  returning role = 'owner' into was_owner;
  if private.members(group_id) is null then
    delete from public.conversations where id = group_id;
    return 'deleted';
  end if;
  if was_owner then
    update public.conversation_members set role = 'owner'
    where conversation_id = group_id and user_id = (
      select user_id from public.conversation_members
      where conversation_id = group_id
      order by role = 'admin' desc, joined_at, user_id limit 1
    );
  end if;
  perform private.write_system_message(group_id, person, jsonb_build_object(
    'event', 'member_left', 'target_username', private.name_of(person)));
  return 'left';
end $$;

create function public.leave_conversation(target_conversation uuid) returns text
language plpgsql security definer set search_path = '' as $$
begin
  perform private.open_group(target_conversation);
  return private.leave_group(target_conversation, auth.uid());
end $$;

create function public.remove_group_member(group_id uuid, member_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  their_role text;
begin
  if member_id = private.caller() then
    perform private.open_group(group_id);
    perform private.leave_group(group_id, member_id);
    return;
  end if;
  perform private.open_group_as_admin(group_id);
  select role into their_role from public.conversation_members
  where conversation_id = group_id and user_id = member_id;
  if their_role is null then
    raise exception 'This person is not in the group any more.';
  end if;
  if their_role = 'owner' then
    raise exception 'Nobody can remove the owner of a group.';
  end if;
  delete from public.conversation_members
  where conversation_id = group_id and user_id = member_id;
  perform private.write_system_message(group_id, auth.uid(), jsonb_build_object(
    'event', 'member_removed', 'target_username', private.name_of(member_id)));
end $$;

create function public.set_group_member_role(
  group_id uuid, member_id uuid, new_role text
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  own_role text := private.open_group_as_admin(group_id);
begin
  if new_role not in ('admin', 'member') then
    raise exception 'People in a group are admins or members.';
  end if;
  if new_role = 'member' and own_role <> 'owner' then
    raise exception 'Only the owner of the group can dismiss admins.';
  end if;
  update public.conversation_members set role = new_role
  where conversation_id = group_id and user_id = member_id and role <> 'owner';
  if not found then
    raise exception 'This person''s role can''t be changed.';
  end if;
end $$;

create function public.transfer_group_ownership(group_id uuid, new_owner_id uuid)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  if private.open_group(group_id) <> 'owner' then
    raise exception 'Only the owner can pass the group on.';
  end if;
  if new_owner_id = auth.uid() then
    return;
  end if;
  if not private.is_member(group_id, new_owner_id) then
    raise exception 'This person is not in the group any more.';
  end if;
  update public.conversation_members
  set role = case user_id when new_owner_id then 'owner' else 'admin' end
  where conversation_id = group_id and user_id in (new_owner_id, auth.uid());
end $$;

-- Nothing given leaves a field as it is; the empty text takes photo or
-- description away.
create function public.update_group(
  group_id uuid,
  new_title text default null,
  new_description text default null,
  new_avatar_url text default null,
  new_admins_only_send boolean default null
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.open_group_as_admin(group_id);
  if char_length(new_description) > 512 then
    raise exception 'A group description has at most 512 characters.';
  end if;
  if new_avatar_url not like auth.uid() || '/group-' || group_id || '-%'
    and new_avatar_url <> '' then
    raise exception 'Please choose a picture for this group.';
  end if;
  update public.conversations set
    title = case when new_title is null then title
      else private.check_title(new_title) end,
    description = nullif(coalesce(new_description, description), ''),
    avatar_url = nullif(coalesce(new_avatar_url, avatar_url), ''),
    admins_only_send = coalesce(new_admins_only_send, admins_only_send)
  where id = group_id;
end $$;

create function public.update_group_moderation(
  group_id uuid,
  new_admins_only_send boolean default null,
  new_slow_mode_seconds integer default null
) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.open_group_as_admin(group_id);
  if new_slow_mode_seconds not between 0 and 86400 then
    raise exception 'Slow mode lasts a day at most.';
  end if;
  update public.conversations set
    admins_only_send = coalesce(new_admins_only_send, admins_only_send),
    slow_mode_seconds = coalesce(new_slow_mode_seconds, slow_mode_seconds)
  where id = group_id;
end $$;

create function public.set_disappearing_messages(
  target_conversation uuid, seconds integer
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  perform private.require_member(target_conversation);
  if exists (
    select from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where c.id = target_conversation and c.kind = 'group'
      and m.user_id = me and m.role = 'member'
  ) then
    raise exception 'Only a conversation admin can change this setting.';
  end if;
  if private.is_blocked_in(target_conversation, me) then
    raise exception 'You can''t change this setting now.';
  end if;
  if coalesce(seconds, -1) not between 0 and 31536000 then
    raise exception 'Messages can stay for a year at most.';
  end if;
  update public.conversations set disappearing_seconds = nullif(seconds, 0)
  where id = target_conversation
    and disappearing_seconds is distinct from nullif(seconds, 0);
  if not found then
    return;
  end if;
  perform private.write_system_message(target_conversation, me, jsonb_build_object(
    'event', 'disappearing_changed', 'seconds', seconds,
    'actor_name', private.name_of(me)));
end $$;

-- When people were last here, apart from their profile: it changes every minute.
create table private.user_activity (
  user_id uuid primary key references auth.users on delete cascade,
  last_seen_at timestamptz not null
);
alter table private.user_activity enable row level security;

create function public.touch_last_seen() returns void
language sql security definer set search_path = '' as $$
  insert into private.user_activity values (private.caller(), now())
  on conflict (user_id) do update set last_seen_at = excluded.last_seen_at
$$;

-- Whoever hides this from everybody doesn't see it of others.
create function public.can_view_presence(target_user uuid, setting_name text)
returns boolean
language sql stable security definer set search_path = '' as $$
  select setting_name in ('online_status', 'last_seen')
    and private.allows(target_user, private.caller(), setting_name)
    and private.privacy_choice(private.caller(), setting_name) is distinct from 'nobody'
$$;

-- Everybody in a chat sees who is online in it, so all of them must be allowed to.
create function public.should_share_presence(target_conversation uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_member(target_conversation, private.caller()) and not exists (
    select from public.conversation_members
    where conversation_id = target_conversation
      and not private.allows(private.caller(), user_id, 'online_status')
  )
$$;

-- Phones take a time of the last 75 seconds for "online".
create function public.get_last_seen(target uuid) returns timestamptz
language sql stable security definer set search_path = '' as $$
  select last_seen_at from private.user_activity
  where user_id = target and (
    public.can_view_presence(target, 'last_seen')
    or last_seen_at > now() - interval '75 seconds'
      and public.can_view_presence(target, 'online_status')
  )
$$;

grant execute on function
  public.create_direct_conversation, public.create_group_conversation,
  public.add_group_member, public.leave_conversation, public.remove_group_member,
  public.set_group_member_role, public.transfer_group_ownership,
  public.update_group, public.update_group_moderation,
  public.set_disappearing_messages, public.touch_last_seen,
  public.can_view_presence, public.should_share_presence, public.get_last_seen
to authenticated;
