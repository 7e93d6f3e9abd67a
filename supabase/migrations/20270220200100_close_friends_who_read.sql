-- Who is taken off the contacts reads no more of what was for close friends that day.
create or replace function private.forget_close_friend() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.close_friends
  where owner_id = old.owner_user_id and friend_id = old.contact_user_id;
  delete from public.status_audience_members m using public.statuses s
  where m.user_id = old.contact_user_id and s.id = m.status_id
    and s.author_id = old.owner_user_id and s.audience = 'close_friends';
  if found then
    perform private.announce(array[old.contact_user_id], 'status_ping', '{}');
  end if;
  return null;
end $$;

-- As before, but whom the author has blocked doesn't count among those who are to read it,
-- and close friends are asked for, too, when there are none.
create or replace function public.post_status(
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
    when wanted.audience = 'except' then array(
      select id from private.profiles where id = any (members) and id <> me order by id)
    when wanted.audience in ('only', 'close_friends') then array(
      select id from private.profiles
      where id <> me and not private.has_blocked(me, id) and id = any (
        case wanted.audience when 'only' then members
          else array(select friend_id from public.close_friends where owner_id = me) end)
      order by id)
    else '{}'
  end;
  if greatest(cardinality(members), cardinality(named)) > 10000 then
    raise exception 'Please choose fewer people.';
  end if;
  if wanted.audience in ('only', 'close_friends') and named = '{}' then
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
