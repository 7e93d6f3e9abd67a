-- Status updates: what people share for a day, and who reads it.

-- Who has begun a direct chat with whom, or has written in it. The messages themselves may
-- vanish.
create table private.acquaintances (
  person_id uuid not null references auth.users on delete cascade,
  other_id uuid not null references auth.users on delete cascade,
  primary key (person_id, other_id)
);
alter table private.acquaintances enable row level security;
create index acquaintances_by_other on private.acquaintances (other_id);

create function private.acquaint(person uuid, chat uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into private.acquaintances
  select person, case user_a when person then user_b else user_a end
  from private.direct_chats where conversation_id = chat
  on conflict do nothing;
end $$;

create function private.acquaint_beginner() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.acquaint(new.created_by, new.id);
  return null;
end $$;
create trigger acquaint_beginner after insert on public.conversations
  for each row when (new.kind = 'direct') execute function private.acquaint_beginner();

create function private.acquaint_writer() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.acquaint(new.sender_id, new.conversation_id);
  return null;
end $$;
create trigger acquaint_writer after insert on public.messages
  for each row when (new.message_type <> 'system')
  execute function private.acquaint_writer();

create table public.statuses (
  id uuid primary key,
  author_id uuid not null references auth.users on delete cascade,
  -- The newest try to share it that has arrived.
  attempt integer not null default 1,
  kind text not null check (kind in ('text', 'emoji', 'image', 'video')),
  content text not null check (char_length(content) <= 1000),
  media_path text,
  created_at timestamptz not null default now(),
  expires_at timestamptz not null default now() + interval '1 day',
  audience text not null
    check (audience in ('everyone', 'close_friends', 'only', 'except')),
  poll_question text check (char_length(poll_question) <= 1000),
  poll_options jsonb check (
    jsonb_typeof(poll_options) = 'array' and char_length(poll_options::text) <= 4000
  ),
  overlays jsonb check (
    case jsonb_typeof(overlays) when 'array' then
      jsonb_array_length(overlays) <= 20 and char_length(overlays::text) <= 20000
    else overlays is null end
  ),
  constraint says_something check (
    case when kind in ('image', 'video') then media_path is not null
      else media_path is null and content <> '' end
  )
);
alter table public.statuses enable row level security;
create index statuses_by_author on public.statuses (author_id);
create index statuses_by_end on public.statuses (expires_at);
create index statuses_by_file on public.statuses (media_path);

-- Whom "only" and "except" name, and who were close friends when the status was shared.
-- A trigger deletes them with it: that still has to know whom to tell.
create table public.status_audience_members (
  status_id uuid not null references public.statuses deferrable initially deferred,
  user_id uuid not null references auth.users on delete cascade,
  primary key (status_id, user_id)
);
alter table public.status_audience_members enable row level security;
create index status_audience_members_by_user on public.status_audience_members (user_id);

create table public.close_friends (
  owner_id uuid not null default auth.uid() references auth.users on delete cascade,
  friend_id uuid not null references auth.users on delete cascade,
  primary key (owner_id, friend_id),
  check (owner_id <> friend_id)
);
alter table public.close_friends enable row level security;
create index close_friends_by_friend on public.close_friends (friend_id);
create policy "own close friends" on public.close_friends to authenticated
  using (owner_id = (select auth.uid()));
grant select, insert, update, delete on public.close_friends to authenticated;

-- Nobody fills the tabs of strangers, and a block holds both ways.
create view private.followers as
select author_id, reader_id
from (
  select contact_user_id as author_id, owner_user_id as reader_id from public.contacts
  union all
  select other_id, person_id from private.acquaintances
) known
where not exists (
    select from public.blocked_users where blocker_id = author_id and blocked_id = reader_id
  )
  and not exists (
    select from public.blocked_users where blocker_id = reader_id and blocked_id = author_id
  );

-- The one rule of who reads a status besides its author; some come twice. Without settings
-- of its own it becomes a part of the query that asks, which can begin at either end.
create function private.readers(status uuid, author uuid, audience text)
returns table (reader_id uuid)
language sql stable as $$
  select f.reader_id from private.followers f
  where f.author_id = author
    and (audience in ('only', 'close_friends')) = exists (
      select from public.status_audience_members m
      where m.status_id = status and m.user_id = f.reader_id
    )
    and (audience in ('only', 'close_friends') or exists (
      select from public.contacts c
      where c.owner_user_id = author and c.contact_user_id = f.reader_id
    ))
$$;

-- Policies compare with this list. It is read once a statement, and begins with the people:
-- asked status by status, each request would read those of everybody. For somebody who knows
-- thousands the database would still take that way, if it were free to.
create function private.my_statuses() returns uuid[]
language plpgsql stable security definer set search_path = ''
set enable_seqscan = off set enable_hashjoin = off set enable_mergejoin = off as $$
begin
  return array(
    select id from public.statuses where author_id = auth.uid() and expires_at > now()
    union all
    select s.id from public.statuses s
    cross join lateral private.readers(s.id, s.author_id, s.audience) r
    where r.reader_id = auth.uid() and s.expires_at > now()
  );
end $$;
create function private.my_status_files() returns text[]
language sql stable security definer set search_path = '' as $$
  select array(
    select media_path from public.statuses
    where id = any ((select private.my_statuses())::uuid[]) and media_path is not null
  )
$$;
create function private.own_statuses() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select array(select id from public.statuses where author_id = auth.uid())
$$;
grant execute on function
  private.my_statuses, private.my_status_files, private.own_statuses
to authenticated;

create policy "statuses for oneself" on public.statuses for select to authenticated
  using (id = any ((select private.my_statuses())::uuid[]));
create policy "authors delete" on public.statuses for delete to authenticated
  using (author_id = (select auth.uid()));
grant select, delete on public.statuses to authenticated;

create table public.status_views (
  status_id uuid not null references public.statuses on delete cascade,
  viewer_id uuid not null default auth.uid() references auth.users on delete cascade,
  viewed_at timestamptz not null default now(),
  primary key (status_id, viewer_id)
);
alter table public.status_views enable row level security;
create index status_views_by_viewer on public.status_views (viewer_id);
-- What somebody can't read any more is gone to them: nobody learns of a block this way.
create policy "own views, and who saw one's own" on public.status_views
  for select to authenticated
  using (
    status_id = any ((select private.my_statuses())::uuid[]) and (
      viewer_id = (select auth.uid())
      or status_id = any ((select private.own_statuses())::uuid[])
    )
  );
create policy "readers view" on public.status_views for insert to authenticated
  with check (
    viewer_id = (select auth.uid())
    and status_id = any ((select private.my_statuses())::uuid[])
  );
grant select, insert (status_id, viewer_id) on public.status_views to authenticated;

create table public.status_reactions (
  status_id uuid not null references public.statuses on delete cascade,
  user_id uuid not null default auth.uid() references auth.users on delete cascade,
  emoji text not null check (emoji = '❤️'),
  primary key (status_id, user_id)
);
alter table public.status_reactions enable row level security;
create index status_reactions_by_user on public.status_reactions (user_id);
create policy "own hearts, and those for one's own" on public.status_reactions
  for select to authenticated
  using (
    status_id = any ((select private.my_statuses())::uuid[]) and (
      user_id = (select auth.uid())
      or status_id = any ((select private.own_statuses())::uuid[])
    )
  );
create policy "readers give hearts" on public.status_reactions for insert to authenticated
  with check (
    user_id = (select auth.uid())
    and status_id = any ((select private.my_statuses())::uuid[])
  );
create policy "take own hearts back" on public.status_reactions for delete to authenticated
  using (user_id = (select auth.uid()));
grant select, insert, delete on public.status_reactions to authenticated;
