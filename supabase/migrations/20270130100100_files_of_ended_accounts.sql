-- The files of an ended account are looked for in its folders alone, not among those of
-- everybody, and also when whoever runs the server deletes it. An upload that was under
-- way arrives later, so each night those of the last day are looked for again.

create table private.ended_accounts (
  id uuid primary key,
  ended_at timestamptz not null default now()
);
alter table private.ended_accounts enable row level security;

-- Groups keep the pictures that they show; what none shows is a leftover.
create function private.remove_folders(account uuid) returns void
language sql security definer set search_path = '' as $$
  insert into private.objects_to_remove (bucket, name)
  select bucket_id, o.name from storage.buckets b
  join storage.objects o on o.bucket_id = b.id
    and o.name > account || '/' and o.name < account || '0'
  where not (bucket_id = 'avatars' and o.name like '%/group-%')
  on conflict do nothing
$$;

create function private.remove_files_of_account() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into private.ended_accounts (id) values (old.id) on conflict do nothing;
  perform private.remove_folders(old.id);
  return null;
end $$;
create trigger remove_files_of_account after delete on auth.users
  for each row execute function private.remove_files_of_account();

create function private.clear_ended_accounts() returns void
language sql security definer set search_path = '' as $$
  select private.remove_folders(id) from private.ended_accounts;
  delete from private.ended_accounts where ended_at < now() - interval '1 day';
$$;
select cron.schedule('clear ended accounts', '41 3 * * *',
  'select private.clear_ended_accounts()');

-- As before, without looking for files.
create or replace function private.end_account() returns void
language plpgsql security definer set search_path = '' set statement_timeout = '5min' as $$
declare
  me uuid := private.caller();
  group_id uuid;
  direct_chats uuid[];
begin
  for group_id in
    select c.id from public.conversations c
    join public.conversation_members m on m.conversation_id = c.id
    where m.user_id = me and c.kind = 'group'
    order by c.id for update of c
  loop
    perform private.leave_group(group_id, me);
  end loop;
  direct_chats := private.my_chats();
  delete from auth.users where id = me;
  -- The last one out takes the chat along.
  delete from public.conversations
  where id = any (direct_chats) and private.members(id) is null;
  -- Deleted, not removed: other phones have to drop the texts too. What the server
  -- wrote in this person's name, such as "left", has to stay for them. It comes last:
  -- phones ask for deletions since the time of the newest that they know, less a minute,
  -- so these must be there for them soon after their time.
  update public.messages
  set content = null, ciphertext = null, deleted_at = clock_timestamp()
  where sender_id = me and deleted_at is null and message_type <> 'system';
end $$;
