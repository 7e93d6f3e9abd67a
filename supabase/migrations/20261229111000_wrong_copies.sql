-- Any holder may put a removed file back, and could put back another one. Phones find
-- that out by its digest and say so; then the server asks somebody else for it. The
-- wrong one stays until the next is complete, as not everybody who complains is right.

-- `storage_path`: the copy that this person found wrong, until another took its place.
-- `asked`: who was asked for a better one. `passed_over`: who isn't asked for this
-- person, as they gave a wrong one or were asked earlier. Each has a list of their own,
-- so nobody's complaints use up the holders that somebody else needs.
create table private.wrong_copies (
  attachment_id uuid not null references public.attachments on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  storage_path text,
  asked uuid[] not null default '{}',
  asked_at timestamptz,
  passed_over uuid[] not null,
  since timestamptz not null default now(),
  primary key (attachment_id, user_id)
);
alter table private.wrong_copies enable row level security;
create index wrong_copies_by_user on private.wrong_copies (user_id);
create trigger may_need before insert on private.wrong_copies
  for each row execute function private.may_need();

-- Every path begins with the sender, whoever stored what lies there.
create function private.sent_by(attachment public.attachments, person uuid)
returns boolean
language sql stable set search_path = '' as $$
  select starts_with(attachment.storage_path, person || '/')
$$;

create function public.report_wrong_file(target_attachment uuid, wrong_path text)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  givers uuid[];
begin
  select array_agg(distinct o.owner_id::uuid) into givers
  from public.attachments a
  join storage.objects o on o.bucket_id = a.storage_bucket
    and o.name = any (array(select private.object_names(a.storage_path, a.part_count)))
  where a.id = target_attachment and a.storage_path = wrong_path
    and a.storage_deleted_at is null and private.is_member(a.conversation_id, me)
    and not private.sent_by(a, o.owner_id::uuid);
  -- What the sender has stored is the file, whatever others say of it.
  if givers is null then
    return;
  end if;
  -- They have none that is right, though they once reported one: the next is kept until
  -- they have fetched it.
  delete from private.attachment_copies
  where attachment_id = target_attachment and user_id = me;
  insert into private.wrong_copies as known
    (attachment_id, user_id, storage_path, passed_over)
  values (target_attachment, me, wrong_path, givers)
  on conflict (attachment_id, user_id) do update
  set storage_path = wrong_path, asked = '{}', asked_at = null,
    passed_over = case when known.since < now() - interval '30 days' then givers
      else known.passed_over || known.asked || givers end,
    since = case when known.since < now() - interval '30 days' then now()
      else known.since end
  where known.storage_path is distinct from wrong_path
    or known.since < now() - interval '30 days';
  -- The next one is kept for them.
  insert into private.attachment_needs (attachment_id, user_id, asked_at)
  values (target_attachment, me, now())
  on conflict do nothing;
end $$;

-- Whom to ask for a better copy of which files: the sender first, whose copy settles it,
-- then one holder an hour. Of several who complain any one is served.
create function public.next_replacement_requests()
returns table (holder uuid, attachment_ids uuid[], objects jsonb, tokens text[])
language sql security definer set search_path = '' as $$
  with due as (
    select * from (
      select distinct on (w.attachment_id) w.*, a.conversation_id,
        split_part(a.storage_path, '/', 1)::uuid as sender
      from private.wrong_copies w
      join public.attachments a on a.id = w.attachment_id
        and a.storage_path = w.storage_path and a.storage_deleted_at is null
      where w.asked_at is distinct from 'infinity' and not exists (
        select from private.wrong_copies other
        where other.attachment_id = w.attachment_id and other.storage_path is not null
          and other.asked_at between now() - interval '1 hour' and now()
      )
      order by w.attachment_id, random()
    ) one_of_each
    order by random() limit 5000
  ),
  chosen as (
    select due.attachment_id, due.user_id, h.user_id as holder,
      row_number() over (partition by h.user_id order by due.attachment_id) as place
    from due
    left join lateral (
      select m.user_id from public.conversation_members m
      left join private.user_activity seen using (user_id)
      where m.conversation_id = due.conversation_id and m.user_id <> due.user_id
        and m.user_id <> all (due.asked)
        and (m.user_id = due.sender or m.user_id <> all (due.passed_over))
        and private.can_give(due.attachment_id, m.user_id)
      order by m.user_id = due.sender desc, seen.last_seen_at desc nulls last
      limit 1
    ) h on true
  ),
  nobody_left as (
    update private.wrong_copies w set asked_at = 'infinity'
    from chosen
    where chosen.holder is null
      and w.attachment_id = chosen.attachment_id and w.user_id = chosen.user_id
  ),
  asked as (
    update private.wrong_copies w set asked = w.asked || chosen.holder, asked_at = now()
    from chosen
    where chosen.holder is not null and chosen.place <= 50
      and w.attachment_id = chosen.attachment_id and w.storage_path is not null
  )
  select holder, array_agg(attachment_id), '[]'::jsonb,
    array(select token from public.device_push_tokens where user_id = holder)
  from chosen
  where holder is not null and place <= 50
  group by holder
$$;
grant execute on function public.next_replacement_requests to service_role;

-- Who was asked may answer late; a sender may whenever somebody complains.
create or replace function private.may_restore(attachment public.attachments)
returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_member(attachment.conversation_id, auth.uid())
    and private.can_give(attachment.id, auth.uid())
    and (attachment.storage_deleted_at is not null or exists (
      select from private.wrong_copies w
      where w.attachment_id = attachment.id and w.storage_path = attachment.storage_path
        and (auth.uid() = any (w.asked) or private.sent_by(attachment, auth.uid()))
    ))
$$;

-- Each holder has a folder of their own for it: nobody else can lay anything there before
-- them. It lies in the sender's, which goes with their account.
create function private.folder_for(attachment public.attachments, holder uuid)
returns text
language sql stable set search_path = '' as $$
  select concat_ws('/', split_part(attachment.storage_path, '/', 1),
    attachment.conversation_id, attachment.id, holder, '')
$$;

-- Where a holder may put a file back; null when nobody needs that any more.
create function public.place_for_file(target_attachment uuid) returns text
language sql security definer set search_path = '' as $$
  select private.folder_for(a, private.caller()) || gen_random_uuid()
    || coalesce(substring(a.storage_path from '\.\w{1,10}$'), '')
  from public.attachments a
  where a.id = target_attachment and private.may_restore(a)
$$;

-- Earlier versions put it where it was.
create or replace function private.may_restore_object(bucket text, object_name text)
returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.attachments a
    where a.storage_bucket = bucket and a.storage_deleted_at is not null
      and a.storage_path in (object_name, regexp_replace(object_name, '\.p\d{3}$', ''))
      and object_name in (select private.object_names(a.storage_path, a.part_count))
      and private.may_restore(a)
  ) or exists (
    select from public.attachments a
    where a.storage_bucket = bucket and a.id = substring(
        object_name from '^[^/]+/[^/]+/([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})/'
      )::uuid
      and starts_with(object_name, private.folder_for(a, auth.uid()))
      and private.may_restore(a)
  )
$$;

drop function public.restore_attachment_storage(uuid, text);
create function public.restore_attachment_storage(
  target_attachment uuid, new_nonce text default null, new_path text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  attachment public.attachments;
  place text;
begin
  select * into attachment from public.attachments
  where id = target_attachment for update;
  if not found or not private.may_restore(attachment)
    or (new_path is null and attachment.storage_deleted_at is null)
  then
    raise exception 'This file is not waiting to be put back.';
  end if;
  if char_length(new_nonce) > 100 or char_length(new_path) > 500
    or not starts_with(new_path, private.folder_for(attachment, me))
  then
    raise exception 'A file can''t be put back like this.';
  end if;
  place := coalesce(new_path, attachment.storage_path);
  if exists (
    select from private.object_names(place, attachment.part_count) part
    where not exists (
      select from storage.objects
      where bucket_id = attachment.storage_bucket and name = part
    )
  ) then
    raise exception 'The file has not arrived completely.';
  end if;
  if place <> attachment.storage_path then
    perform private.remove_objects(
      attachment.storage_bucket, attachment.storage_path, attachment.part_count);
  end if;
  update public.attachments
  set storage_deleted_at = null, storage_path = place,
    cipher_nonce = coalesce(new_nonce, cipher_nonce)
  where id = target_attachment;
  update private.wrong_copies set storage_path = null
  where attachment_id = target_attachment;
  -- From now on the 30 days count again for those who wait for it.
  update private.attachment_needs set asked = '{}', asked_at = now()
  where attachment_id = target_attachment;
end $$;
create trigger announce_replaced_attachment after update on public.attachments
  for each row when (
    old.storage_deleted_at is null and old.storage_path <> new.storage_path
  )
  execute function private.announce_row('attachment');

grant execute on function
  public.report_wrong_file, public.place_for_file, public.restore_attachment_storage
to authenticated;
