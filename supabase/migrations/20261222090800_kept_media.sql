-- The server keeps a file until everybody in the chat has it, for 30 days at most.
-- Later, a phone that needs it gets it from somebody else's phone.

-- Who holds a file, and on which phone: a new phone begins without files.
create table private.attachment_copies (
  attachment_id uuid not null references public.attachments on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  device_id uuid,
  reported_at timestamptz not null default now(),
  primary key (attachment_id, user_id)
);
alter table private.attachment_copies enable row level security;
create index attachment_copies_by_user on private.attachment_copies (user_id);

-- Who needs a removed file. `asked` are the holders who were asked for it so far.
create table private.attachment_needs (
  attachment_id uuid not null references public.attachments on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  asked uuid[] not null default '{}',
  asked_at timestamptz,
  primary key (attachment_id, user_id)
);
alter table private.attachment_needs enable row level security;
create index attachment_needs_by_user on private.attachment_needs (user_id);

create function private.holds_copy(attachment uuid, person uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from private.attachment_copies c
    where c.attachment_id = attachment and c.user_id = person
      and (c.device_id is null or exists (
        select from public.devices d where d.id = c.device_id and d.revoked_at is null
      ))
  )
$$;

create function public.mark_attachment_copies(ids uuid[]) returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  accepted uuid[];
begin
  if cardinality(ids) > 500 then
    raise exception 'Please report at most 500 files at once.';
  end if;
  accepted := array(
    select a.id from public.attachments a
    where a.id = any (ids) and private.is_member(a.conversation_id, me)
    order by a.id
  );
  insert into private.attachment_copies (attachment_id, user_id, device_id)
  select id, me, (
    select d.id from public.devices d
    where d.user_id = me and d.revoked_at is null and d.platform in ('android', 'ios')
    order by d.last_active_at desc limit 1
  )
  from unnest(accepted) id
  on conflict (attachment_id, user_id) do update
  set device_id = excluded.device_id, reported_at = excluded.reported_at;
  delete from private.attachment_needs
  where user_id = me and attachment_id = any (accepted);
  return accepted;
end $$;

-- Only a holder of the plain file may put it back, and only what is gone.
create function private.may_restore(attachment public.attachments) returns boolean
language sql stable security definer set search_path = '' as $$
  select attachment.storage_deleted_at is not null
    and private.is_member(attachment.conversation_id, auth.uid())
    and private.holds_copy(attachment.id, auth.uid())
$$;

create function private.may_restore_object(bucket text, object_name text)
returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.attachments a
    where a.storage_bucket = bucket
      and a.storage_path in (object_name, regexp_replace(object_name, '\.p\d{3}$', ''))
      and object_name in (select private.object_names(a.storage_path, a.part_count))
      and private.may_restore(a)
  )
$$;
grant execute on function private.may_restore_object to authenticated;

create policy "put removed files back" on storage.objects for insert to authenticated
  with check (
    bucket_id in ('chat-media', 'documents', 'voice-notes')
    and private.may_restore_object(bucket_id, name)
  );

create function public.restore_attachment_storage(
  target_attachment uuid, new_nonce text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  attachment public.attachments;
begin
  select * into attachment from public.attachments
  where id = target_attachment for update;
  if not found or not private.may_restore(attachment) then
    raise exception 'This file is not waiting to be put back.';
  end if;
  if exists (
    select from private.object_names(attachment.storage_path, attachment.part_count) part
    where not exists (
      select from storage.objects
      where bucket_id = attachment.storage_bucket and name = part
    )
  ) then
    raise exception 'The file has not arrived completely.';
  end if;
  update public.attachments
  set storage_deleted_at = null, cipher_nonce = coalesce(new_nonce, cipher_nonce)
  where id = target_attachment;
  -- From now on the 30 days count again for those who wait for it.
  update private.attachment_needs set asked = '{}', asked_at = now()
  where attachment_id = target_attachment;
end $$;
create trigger announce_restored_attachment after update on public.attachments
  for each row when (old.storage_deleted_at is not null and new.storage_deleted_at is null)
  execute function private.announce_row('attachment');

grant execute on function
  public.mark_attachment_copies, public.restore_attachment_storage
to authenticated;
