-- Whoever is out of a group reads nothing more of it, except how that came about: they
-- may have been away.
create table private.departures (
  user_id uuid not null references auth.users on delete cascade,
  -- Stays when the group goes.
  conversation_id uuid not null,
  -- What the group read of it. Nobody is left to read that the last one went.
  notice jsonb,
  primary key (user_id, conversation_id)
);
alter table private.departures enable row level security;

create function private.note_departure() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  -- Nobody leaves a direct chat: it ends with an account, which needs no notice.
  insert into private.departures (user_id, conversation_id)
  select u.id, c.id from auth.users u, public.conversations c
  where u.id = old.user_id and c.id = old.conversation_id and c.kind = 'group'
  on conflict (user_id, conversation_id) do update set notice = null;
  return null;
end $$;
create trigger note_departure after delete on public.conversation_members
  for each row execute function private.note_departure();

-- The notice follows the departure while the group is locked. Who removed somebody is
-- not told to them.
create function private.note_departure_notice() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
begin
  update private.departures
  set notice = to_jsonb(new) || jsonb_build_object('sender_id', user_id)
  where conversation_id = new.conversation_id and notice is null
    and new.content::jsonb ->> 'event' in ('member_left', 'member_removed');
  return null;
end $$;
create index departures_unexplained on private.departures (conversation_id)
  where notice is null;
create trigger note_departure_notice after insert on public.messages
  for each row when (new.message_type = 'system')
  execute function private.note_departure_notice();

-- Those of the given chats that the caller isn't in, with what was said when they went.
create function public.list_own_departures(chats uuid[])
returns table (conversation_id uuid, notice jsonb)
language sql stable security definer set search_path = '' as $$
  select chat, departure.notice
  from unnest(chats) chat left join private.departures departure
    on departure.conversation_id = chat and departure.user_id = private.caller()
  where not private.is_member(chat, private.caller())
$$;
grant execute on function public.list_own_departures to authenticated;
