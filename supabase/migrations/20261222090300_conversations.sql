-- Chats and the people in them. Everything in a chat is guarded by membership.

create table public.conversations (
  id uuid primary key default gen_random_uuid(),
  kind text not null check (kind in ('direct', 'group')),
  title text check (char_length(title) <= 80),
  avatar_url text,
  description text check (char_length(description) <= 512),
  -- Stays when the account goes.
  created_by uuid not null,
  admins_only_send boolean not null default false,
  disappearing_seconds integer check (disappearing_seconds > 0),
  slow_mode_seconds integer not null default 0 check (slow_mode_seconds >= 0),
  encryption_version integer not null default 0 check (encryption_version in (0, 1)),
  current_epoch integer not null default 0,
  created_at timestamptz not null default clock_timestamp(),
  -- Moves with every message: the chat list reads the newest first.
  updated_at timestamptz not null default clock_timestamp()
);
alter table public.conversations enable row level security;

create table public.conversation_members (
  conversation_id uuid not null references public.conversations on delete cascade,
  user_id uuid not null references private.profiles on delete cascade,
  role text not null default 'member' check (role in ('owner', 'admin', 'member')),
  joined_at timestamptz not null default clock_timestamp(),
  muted_until timestamptz,
  primary key (conversation_id, user_id)
);
alter table public.conversation_members enable row level security;
create index conversation_members_by_user on public.conversation_members (user_id);

-- One direct chat for each two people. A chat is written after its pair, so that
-- of two phones that ask at once the second finds the pair of the first.
create table private.direct_chats (
  user_a uuid not null references auth.users on delete cascade,
  user_b uuid not null references auth.users on delete cascade,
  conversation_id uuid not null references public.conversations on delete cascade
    deferrable initially deferred,
  primary key (user_a, user_b),
  check (user_a < user_b)
);
alter table private.direct_chats enable row level security;
create index direct_chats_by_conversation on private.direct_chats (conversation_id);
create index direct_chats_by_second on private.direct_chats (user_b);

create function private.is_member(conversation uuid, person uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.conversation_members
    where conversation_id = conversation and user_id = person
  )
$$;

create function private.members(conversation uuid) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select array_agg(user_id) from public.conversation_members
  where conversation_id = conversation
$$;

-- Policies compare with this list. It is read once a statement, and the indexes
-- on conversation ids serve the comparison; a test for each row does neither.
create function private.my_chats() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(conversation_id), '{}')
  from public.conversation_members where user_id = auth.uid()
$$;
grant execute on function private.is_member, private.my_chats to authenticated;

create policy "chats of members" on public.conversations for select to authenticated
  using (id = any ((select private.my_chats())::uuid[]));
create policy "members turn on encryption" on public.conversations
  for update to authenticated
  using (id = any ((select private.my_chats())::uuid[]));
grant select, update (encryption_version, current_epoch)
  on public.conversations to authenticated;

create policy "members of own chats" on public.conversation_members
  for select to authenticated
  using (conversation_id = any ((select private.my_chats())::uuid[]));
create policy "own mute" on public.conversation_members for update to authenticated
  using (user_id = (select auth.uid()));
grant select, update (muted_until) on public.conversation_members to authenticated;

-- Announcing triggers write times in UTC whatever time zone the request asked
-- for: phones compare these texts.

-- A row that belongs to a chat, told whole to its members.
create function private.announce_row() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  payload jsonb := to_jsonb(new);
  chat_id uuid := coalesce(payload ->> 'conversation_id', payload ->> 'id');
begin
  perform private.announce(private.members(chat_id), tg_argv[0], payload);
  return null;
end $$;

create trigger announce_update
  after update of title, avatar_url, description, admins_only_send,
    disappearing_seconds, slow_mode_seconds, encryption_version, current_epoch
  on public.conversations
  for each row when (old.* is distinct from new.*)
  execute function private.announce_row('conversation_update');

-- People who come together learn of the chat, not one by one of each other:
-- a new group of 200 would say so 40,000 times.
create function private.announce_new_members() returns trigger
language plpgsql security definer set search_path = '' set timezone = 'UTC' as $$
declare
  arrival record;
begin
  for arrival in
    select n.user_id, to_jsonb(n) as member, to_jsonb(c) as chat,
      array(
        select m.user_id from public.conversation_members m
        where m.conversation_id = n.conversation_id and not exists (
          select from arrivals other
          where other.conversation_id = n.conversation_id
            and other.user_id = m.user_id and other.user_id <> n.user_id
        )
      ) as witnesses
    from arrivals n join public.conversations c on c.id = n.conversation_id
  loop
    perform private.announce(
      array[arrival.user_id], 'conversation_insert', arrival.chat);
    perform private.announce(
      arrival.witnesses, 'membership_change',
      jsonb_build_object('row', arrival.member));
  end loop;
  return null;
end $$;
create trigger announce_new_members after insert on public.conversation_members
  referencing new table as arrivals
  for each statement execute function private.announce_new_members();

create function private.announce_membership() returns trigger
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
    concerned, 'membership_change', jsonb_build_object('row', member));
  return null;
end $$;
create trigger announce_membership
  after delete or update on public.conversation_members
  for each row execute function private.announce_membership();
