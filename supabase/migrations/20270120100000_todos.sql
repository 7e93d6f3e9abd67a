-- Tasks of one's own, and those that people give each other in their chats. Phones keep
-- the lists; here they meet. Whoever deletes a task leaves its row: a phone that was away
-- doesn't notice one that is missing.

create table public.todos (
  -- Chosen by the phone: tried again after a lost answer, a task isn't kept twice.
  id uuid primary key,
  owner_id uuid not null,
  -- On whose list it stands. Both of them, the chat and the message may go before it.
  assignee_id uuid not null,
  title text not null,
  done boolean not null default false,
  due_at timestamptz,
  completed_at timestamptz,
  deleted_at timestamptz,
  conversation_id uuid,
  message_id text,
  chat_title text,
  created_at timestamptz not null,
  updated_at timestamptz not null
);
alter table public.todos enable row level security;
-- Phones ask for what has changed on their lists. By the time alone, they would read
-- through everybody's.
create index todos_by_owner on public.todos (owner_id, updated_at);
create index todos_by_assignee on public.todos (assignee_id, updated_at);
create index todos_by_message on public.todos (message_id) where deleted_at is null;
-- They are counted at each new one, whatever was deleted over the years.
create index todos_kept on public.todos (owner_id) where deleted_at is null;

create policy "own and given tasks" on public.todos for select to authenticated
  using (owner_id = (select auth.uid()) or assignee_id = (select auth.uid()));
create policy "add own tasks" on public.todos for insert to authenticated
  with check (owner_id = (select auth.uid()));
create policy "both sides change a task" on public.todos for update to authenticated
  using (owner_id = (select auth.uid()) or assignee_id = (select auth.uid()));
grant select, insert,
  update (title, done, due_at, completed_at, deleted_at, message_id)
  on public.todos to authenticated;

-- Else anybody could write on anybody's list.
create function private.may_give_task(giver uuid, recipient uuid, chat uuid)
returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_member(chat, giver) and private.is_member(chat, recipient)
    and not private.has_blocked(recipient, giver)
$$;

-- Not refused: the same change may take the task back or tick it off, which always works.
-- What is ticked off stays so, or old words would come back to a list.
create function private.check_task_change() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if old.owner_id <> auth.uid() then
    new.message_id := old.message_id;
    if private.has_blocked(old.owner_id, old.assignee_id) then
      new.title := old.title;
    end if;
  elsif old.assignee_id <> old.owner_id
    and not private.may_give_task(old.owner_id, old.assignee_id, old.conversation_id)
  then
    new.title := old.title;
    new.due_at := old.due_at;
    new.message_id := old.message_id;
    if old.done then
      new.done := true;
      new.completed_at := old.completed_at;
    end if;
  end if;
  return new;
end $$;
create trigger check_task_change before update on public.todos
  for each row when (current_user = 'authenticated')
  execute function private.check_task_change();

create function private.shape_task() returns trigger
language plpgsql set search_path = '' as $$
declare
  moment timestamptz := clock_timestamp();
  -- Others' phones must be able to read these.
  earliest constant timestamptz := '2000-01-01Z';
  latest constant timestamptz := '9999-01-01Z';
begin
  if tg_op = 'INSERT' then
    new.assignee_id := coalesce(new.assignee_id, new.owner_id);
  elsif old.deleted_at is not null then
    new := old;
  end if;

  if new.deleted_at is not null then
    new.deleted_at := coalesce(old.deleted_at, moment);
    new.title := '';
    new.chat_title := null;
    new.due_at := null;
    if tg_op = 'INSERT' then
      -- Nobody else has to hear of it. The row stops a slower request that still has it.
      new.assignee_id := new.owner_id;
    end if;
  end if;
  new.title := left(new.title, 500);
  new.chat_title := left(new.chat_title, 120);
  new.message_id := left(new.message_id, 100);
  new.created_at := greatest(least(new.created_at, moment), earliest);
  new.completed_at := case
    when new.done then greatest(least(new.completed_at, moment), earliest) end;
  new.due_at := case
    when new.due_at is not null then greatest(least(new.due_at, latest), earliest) end;

  -- Phones read on from the last time they got, so no two rows may share one, and some
  -- clocks only count milliseconds. A change that changes nothing counts, too: the phone
  -- then gets what holds instead.
  new.updated_at := greatest(
    moment,
    nullif(current_setting('private.last_task_time', true), '')::timestamptz
      + interval '1 microsecond',
    old.updated_at + interval '1 microsecond'
  );
  perform set_config('private.last_task_time', new.updated_at::text, true);
  return new;
end $$;
create trigger shape_task before insert or update on public.todos
  for each row execute function private.shape_task();

-- Once for all that come together. Those that were there already aren't among them.
create function private.admit_tasks() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  yesterday timestamptz := now() - interval '1 day';
  all_kept bigint;
  most_given bigint;
begin
  if exists (
    select from (
      select distinct assignee_id, conversation_id from fresh where assignee_id <> me
    ) given
    where not private.may_give_task(me, assignee_id, conversation_id)
  ) then
    raise insufficient_privilege using message = 'This can''t be delivered.';
  end if;

  -- One after another, or several at once would not see each other. The account may be
  -- ending, too, and then these would stay.
  perform from private.profiles where id = me for no key update;
  if not found then
    raise exception 'Please sign in first.';
  end if;
  -- What was withdrawn or ticked off today counts, as the other's phone fetches it all.
  select sum(kept), max(open) filter (
    where assignee_id <> me and assignee_id in (select assignee_id from fresh)
  )
  into all_kept, most_given
  from (
    select assignee_id, count(*) as kept,
      count(*) filter (where not done or updated_at > yesterday) as open
    from public.todos
    where owner_id = me and (deleted_at is null or updated_at > yesterday)
    group by assignee_id
  ) people;
  if most_given > 2000 then
    raise exception 'You have given this person very many tasks.';
  end if;
  if all_kept > 50000 then
    raise exception 'You have very many tasks.';
  end if;
  return null;
end $$;
create trigger admit_tasks after insert on public.todos
  referencing new table as fresh
  for each statement when (current_user = 'authenticated')
  execute function private.admit_tasks();

-- Each person once, however many of their tasks a request changes.
create function private.announce_tasks() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  concerned uuid[];
begin
  if tg_op = 'INSERT' then
    concerned := array(
      select owner_id from changed union select assignee_id from changed);
  else
    -- Not joined: the plan is kept from a request with one task, and would take minutes
    -- for thousands.
    concerned := array(
      select distinct unnest(array[task ->> 'owner_id', task ->> 'assignee_id'])::uuid
      from (
        select to_jsonb(n) - 'updated_at' from changed n
        except
        select to_jsonb(o) - 'updated_at' from before o
      ) different (task)
    );
  end if;
  perform private.announce(concerned, 'todo', '{}');
  return null;
end $$;
create trigger announce_new_tasks after insert on public.todos
  referencing new table as changed
  for each statement execute function private.announce_tasks();
create trigger announce_changed_tasks after update on public.todos
  referencing old table as before new table as changed
  for each statement execute function private.announce_tasks();

-- What others gave them stays with those. It comes last, as the rest may take minutes, and
-- phones look only seconds back for what has changed.
create function private.end_tasks_of_account() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.todos where owner_id = old.id and assignee_id = old.id;
  update public.todos set deleted_at = now()
  where owner_id = old.id and deleted_at is null;
  return null;
end $$;
create constraint trigger end_tasks_of_account after delete on auth.users
  deferrable initially deferred
  for each row execute function private.end_tasks_of_account();
