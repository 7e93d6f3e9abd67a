-- People show administrators a document, and get a badge for the name on it.

create table public.identity_verifications (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references auth.users on delete cascade,
  document_type text not null
    check (document_type in ('id_card', 'passport', 'driving_licence')),
  document_path text not null,
  selfie_path text,
  status text not null default 'pending'
    check (status in ('pending', 'approved', 'rejected')),
  reject_reason text check (char_length(reject_reason) <= 500),
  created_at timestamptz not null default clock_timestamp()
);
create index on public.identity_verifications (user_id, created_at desc);
create index on public.identity_verifications (created_at) where status = 'pending';
alter table public.identity_verifications enable row level security;
grant select on public.identity_verifications to authenticated;
create policy "see own requests" on public.identity_verifications
  for select to authenticated using (user_id = (select auth.uid()));

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
values ('identity-docs', 'identity-docs', false, 10485760, array['image/jpeg']);
create policy "store own documents" on storage.objects for insert to authenticated
  with check (
    bucket_id = 'identity-docs'
    and (storage.foldername(name))[1] = (select auth.uid())::text
  );
-- Not even their owner: whoever steals a phone finds none.
create policy "administrators see documents" on storage.objects for select to authenticated
  using (bucket_id = 'identity-docs' and (select public.is_app_admin()));

create function private.require_document(path text, owner uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if not starts_with(path, owner || '/')
    or not exists (
      select from storage.objects where bucket_id = 'identity-docs' and name = path)
    or exists (
      select from private.objects_to_remove where bucket = 'identity-docs' and name = path)
  then
    raise exception 'The photo did not arrive. Please send it again.';
  end if;
end $$;

-- Whatever decides about a badge or changes a name locks the profile first.
create function public.submit_identity_verification(
  doc_type text, doc_path text, selfie text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  perform from private.profiles where id = me for no key update;
  if exists (
    select from public.identity_verifications where user_id = me and status <> 'rejected'
  ) then
    raise exception 'You have sent a request already.';
  end if;
  perform private.require_document(doc_path, me);
  if selfie is not null then
    perform private.require_document(selfie, me);
  end if;
  insert into public.identity_verifications (user_id, document_type, document_path, selfie_path)
  values (me, doc_type, doc_path, selfie);
end $$;

-- Those who wait longest come first, as many as somebody looks through at a time.
create function public.admin_list_verifications(wanted_status text default 'pending')
returns table (
  id uuid, user_id uuid, display_name text, username text, phone text,
  document_type text, document_path text, selfie_path text, created_at timestamptz
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_admin();
  return query
    select v.id, v.user_id, p.display_name, p.username, u.phone::text,
      v.document_type, v.document_path, v.selfie_path, v.created_at
    from public.identity_verifications v
    join private.profiles p on p.id = v.user_id
    join auth.users u on u.id = v.user_id
    where v.status = wanted_status
    order by v.created_at
    limit 100;
end $$;

-- Other capitals and spaces make no other name.
create function private.bare_name(name text) returns text
language sql immutable set search_path = '' as $$
  select lower(regexp_replace(coalesce(name, ''), '\s', '', 'g'))
$$;

-- `seen_name` is what the person was called when the administrator compared it with the
-- document.
create function public.review_identity_verification(
  request_id uuid, approve boolean, reason text default null, seen_name text default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  person uuid;
  name_now text;
  request public.identity_verifications;
begin
  perform private.require_admin();
  select p.id, p.display_name into person, name_now
  from public.identity_verifications v join private.profiles p on p.id = v.user_id
  where v.id = request_id
  for no key update of p;
  if person is null then
    raise exception 'This person is not here any more.';
  end if;
  select * into request from public.identity_verifications where id = request_id;
  if request.status <> 'pending' then
    raise exception 'This request was decided already.';
  end if;
  if approve and private.bare_name(seen_name) <> private.bare_name(name_now) then
    raise exception 'This person has another name now. Please look again.';
  end if;

  update public.identity_verifications
  set status = case when approve then 'approved' else 'rejected' end,
    reject_reason = case when not approve then reason end
  where id = request_id;
  if approve then
    update private.profiles set verified_at = now() where id = person;
  end if;
  insert into private.objects_to_remove (bucket, name)
  select 'identity-docs', path
  from unnest(array[request.document_path, request.selfie_path]) path
  where path is not null
  on conflict do nothing;

  insert into private.pending_pushes (due_at, pushes)
  select now(), jsonb_agg(jsonb_build_object(
    'to', token, 'data', jsonb_build_object(
      'kind', 'identity_review', 'recipientId', person,
      'outcome', case when approve then 'approved' else 'rejected' end
    )))
  from public.device_push_tokens
  where user_id = person
  having count(*) > 0;
  if found then
    perform private.run_server_function('overdue-pushes');
  end if;
end $$;

grant execute on function
  public.submit_identity_verification, public.admin_list_verifications,
  public.review_identity_verification
to authenticated;

-- The badge stands for the name that was checked, and the accepted request for the badge.
create function private.end_badge() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  why text;
begin
  if private.bare_name(new.display_name) <> private.bare_name(old.display_name) then
    new.verified_at := null;
    why := 'The name does not match your profile.';
  end if;
  if new.verified_at is null then
    update public.identity_verifications set status = 'rejected', reject_reason = why
    where user_id = new.id and status = 'approved';
  end if;
  return new;
end $$;
create trigger end_badge before update on private.profiles
  for each row when (old.verified_at is not null)
  execute function private.end_badge();

-- Only the person's own devices hear it at once.
create function private.announce_review() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.announce(array[new.user_id], 'identity_review', '{}');
  return null;
end $$;
create trigger announce_review after update of status on public.identity_verifications
  for each row execute function private.announce_review();

-- Photos that no waiting request names go with the other leftovers.
create function private.clear_documents() returns void
language sql security definer set search_path = '' as $$
  insert into private.objects_to_remove (bucket, name)
  select bucket_id, name from storage.objects
  where bucket_id = 'identity-docs' and created_at < now() - interval '1 day'
    and name not in (
      select unnest(array[document_path, coalesce(selfie_path, document_path)])
      from public.identity_verifications where status = 'pending'
    )
  on conflict do nothing
$$;
select cron.schedule('clear leftovers', '23 3 * * *',
  'select private.clear_leftovers(), private.clear_documents()');
