-- How statuses come and go, and who is told.

-- A request to share may arrive after its author has thought better of it.
create table private.withdrawn_statuses (
  author_id uuid not null references auth.users on delete cascade,
  status_id uuid not null,
  withdrawn_at timestamptz not null default now(),
  primary key (status_id, author_id)
);
alter table private.withdrawn_statuses enable row level security;
create index withdrawn_statuses_by_author on private.withdrawn_statuses (author_id);
create index withdrawn_statuses_by_time on private.withdrawn_statuses (withdrawn_at);

create function private.remove_status_files(paths text[]) returns void
language sql security definer set search_path = '' as $$
  insert into private.objects_to_remove (bucket, name)
  select distinct 'status-media', path from unnest(paths) path
  where path is not null and not exists (
    select from public.statuses where media_path = path
  )
  on conflict do nothing
$$;

-- Whatever deletes them. Only the end of their day is no news.
create function private.clear_deleted_statuses() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.announce(array(
    select r.reader_id from gone s
    cross join lateral private.readers(s.id, s.author_id, s.audience) r
    where s.expires_at > now()
    union
    select author_id from gone where expires_at > now()
  ), 'status_ping', '{}');
  insert into private.withdrawn_statuses (author_id, status_id)
  select author_id, id from gone where expires_at > now()
  on conflict do nothing;
  delete from public.status_audience_members where status_id in (select id from gone);
  perform private.remove_status_files(array(select media_path from gone));
  return null;
end $$;
create trigger clear_deleted_statuses after delete on public.statuses
  referencing old table as gone
  for each statement execute function private.clear_deleted_statuses();

-- Before everything that says who read them.
create function private.delete_statuses_of_account() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.statuses where author_id = old.id;
  return old;
end $$;
create trigger delete_statuses_of_account before delete on auth.users
  for each row execute function private.delete_statuses_of_account();

-- Makes the status, or changes it when it is there: phones ask again after a lost answer.
-- They number their attempts, as a slow one may arrive after the next.
create function public.post_status(
  status uuid, kind text, content text, media_path text default null,
  audience text default null, members uuid[] default '{}',
  poll_question text default null, poll_options jsonb default null,
  overlays jsonb default null, attempt integer default 1
) returns void
language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  me uuid := private.caller();
  before public.statuses;
  wanted public.statuses;
  named_before uuid[];
  named uuid[];
  readers uuid[] := '{}';
begin
  -- One after the other: the same request may come twice at once, or with its withdrawal.
  perform from private.profiles where id = me for no key update;
  select * into before from public.statuses where id = status for update;
  if exists (
    select from private.withdrawn_statuses where author_id = me and status_id = status
  ) then
    raise exception 'This status was deleted.';
  end if;
  -- The same for one that another author has deleted: readers who can't see it any more
  -- don't find out whether it is there.
  if before.author_id <> me or before.expires_at <= now() or before.id is null and exists (
    select from private.withdrawn_statuses where status_id = status
  ) then
    raise exception 'This status can''t be changed.';
  end if;
  if before.attempt > post_status.attempt then
    raise exception 'This status was shared anew.';
  end if;
  -- Even one that changes nothing else outdates those before it.
  update public.statuses set attempt = post_status.attempt where id = status;
  before.attempt := post_status.attempt;
  wanted := before;
  wanted.id := status;
  wanted.author_id := me;
  wanted.created_at := coalesce(before.created_at, now());
  wanted.expires_at := coalesce(before.expires_at, now() + interval '1 day');
  wanted.kind := post_status.kind;
  wanted.content := post_status.content;
  wanted.media_path := post_status.media_path;
  wanted.audience := post_status.audience;
  wanted.poll_question := post_status.poll_question;
  wanted.poll_options := post_status.poll_options;
  wanted.overlays := post_status.overlays;
  -- Phones may still name somebody whose account has ended.
  named := case
    when wanted.audience in ('only', 'except') then array(
      select id from private.profiles where id = any (members) and id <> me order by id)
    when wanted.audience = 'close_friends' then array(
      select friend_id from public.close_friends where owner_id = me order by friend_id)
    else '{}'
  end;
  if greatest(cardinality(members), cardinality(named)) > 10000 then
    raise exception 'Please choose fewer people.';
  end if;
  if wanted.audience = 'only' and named = '{}' then
    raise exception 'Please choose who may see your status.' using errcode = 'STAT1';
  end if;
  named_before := array(
    select user_id from public.status_audience_members where status_id = status
    order by user_id);
  if wanted is not distinct from before and named = named_before then
    return;
  end if;

  if wanted.media_path is distinct from before.media_path and wanted.media_path is not null
  then
    if wanted.media_path !~ ('^' || me || '/[0-9a-f-]{36}\.(jpg|mp4|mov)$') then
      raise exception 'Please choose a photo or video of your own.';
    end if;
    -- An earlier request may arrive after the one that took another picture.
    if not exists (
        select from storage.objects
        where bucket_id = 'status-media' and name = wanted.media_path
      ) or exists (
        select from private.objects_to_remove
        where bucket = 'status-media' and name = wanted.media_path
      )
    then
      raise exception 'This photo or video is not here any more.';
    end if;
  end if;

  if before.id is null then
    if (
      select count(*) from public.statuses where author_id = me and expires_at > now()
    ) >= 100 then
      raise exception 'You can share at most 100 status updates a day.';
    end if;
    insert into public.statuses select wanted.*;
  else
    readers := array(
      select reader_id from private.readers(status, me, before.audience));
    update public.statuses set
      kind = wanted.kind, content = wanted.content, media_path = wanted.media_path,
      audience = wanted.audience, poll_question = wanted.poll_question,
      poll_options = wanted.poll_options, overlays = wanted.overlays
    where id = status;
    delete from private.status_poll_votes
    where status_id = status and wanted.poll_options is distinct from before.poll_options;
    delete from public.status_audience_members
    where status_id = status and user_id <> all (named);
    perform private.remove_status_files(array[before.media_path]);
  end if;
  insert into public.status_audience_members
  select status, person from unnest(named) person
  on conflict do nothing;
  perform private.announce(array(
    select me union select unnest(readers)
    union select reader_id from private.readers(status, me, wanted.audience)
  ), 'status_ping', '{}');
end $$;

create function public.withdraw_status(status uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  perform from private.profiles where id = me for no key update;
  delete from public.statuses where id = status and author_id = me;
  insert into private.withdrawn_statuses (author_id, status_id) values (me, status)
  on conflict do nothing;
end $$;

-- One vote for each reader. `choice` counts the options from 0.
create table private.status_poll_votes (
  status_id uuid not null references public.statuses on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  option_index integer not null,
  primary key (status_id, user_id)
);
alter table private.status_poll_votes enable row level security;
create index status_poll_votes_by_user on private.status_poll_votes (user_id);

create function public.get_status_poll(target_status uuid)
returns table (option_index integer, votes integer, my_vote integer)
language sql stable security definer set search_path = '' as $$
  select
    option::integer - 1,
    (count(v.user_id) filter (where v.option_index = option - 1))::integer,
    max(v.option_index) filter (where v.user_id = private.caller())
  from public.statuses s
  cross join lateral jsonb_array_elements(s.poll_options) with ordinality o (text, option)
  left join private.status_poll_votes v on v.status_id = s.id
  where s.id = target_status and s.id = any ((select private.my_statuses())::uuid[])
  group by option order by option
$$;

create function public.vote_status_poll(target_status uuid, choice integer) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  insert into private.status_poll_votes (status_id, user_id, option_index)
  select id, me, choice from public.statuses
  where id = target_status and id = any ((select private.my_statuses())::uuid[])
    and choice between 0 and jsonb_array_length(poll_options) - 1
  on conflict (status_id, user_id) do update set option_index = excluded.option_index;
  if not found then
    raise exception 'This poll is over.';
  end if;
end $$;

grant execute on function
  public.post_status, public.withdraw_status,
  public.get_status_poll, public.vote_status_poll
to authenticated;

-- Files are named <author>/<random>.<kind>.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values ('status-media', 'status-media', false, 31457280,
  array['image/jpeg', 'video/mp4', 'video/quicktime']);
create policy "see files of statuses" on storage.objects for select to authenticated
  using (
    bucket_id = 'status-media' and (
      (storage.foldername(name))[1] = (select auth.uid())::text
      or name = any ((select private.my_status_files())::text[])
    )
  );
create policy "store files of own statuses" on storage.objects for insert to authenticated
  with check (
    bucket_id = 'status-media'
    and (storage.foldername(name))[1] = (select auth.uid())::text
  );
create policy "remove files of own statuses" on storage.objects
  for delete to authenticated
  using (
    bucket_id = 'status-media'
    and (storage.foldername(name))[1] = (select auth.uid())::text
  );
