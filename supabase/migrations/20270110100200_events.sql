-- Events, who comes, and who has come.

create table private.conversation_events (
  id uuid primary key references private.chat_items on delete cascade,
  title text not null check (title ~ '\S' and char_length(title) <= 160),
  description text check (char_length(description) <= 2000),
  -- Phones can't read what lies beyond.
  starts_at timestamptz not null
    check (starts_at >= '0001-01-01Z' and starts_at < '9999-12-31Z'),
  ends_at timestamptz check (ends_at > starts_at and ends_at < '9999-12-31Z'),
  location text check (char_length(location) <= 240)
);
alter table private.conversation_events enable row level security;

create table private.event_responses (
  event_id uuid not null references private.conversation_events on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  response text not null check (response in ('going', 'maybe', 'declined')),
  primary key (event_id, user_id)
);
alter table private.event_responses enable row level security;
create index event_responses_by_user on private.event_responses (user_id);

create table private.event_check_ins (
  event_id uuid not null references private.conversation_events on delete cascade,
  attendee uuid not null references auth.users on delete cascade,
  checked_in_at timestamptz not null default now(),
  primary key (event_id, attendee)
);
alter table private.event_check_ins enable row level security;
create index event_check_ins_by_attendee on private.event_check_ins (attendee);

create function public.create_event(
  target_conversation uuid, client_message uuid, event_title text,
  event_description text, event_start timestamptz, event_end timestamptz,
  event_location text
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  event record;
begin
  select * into event from private.add_item(target_conversation, client_message);
  if event.is_new then
    insert into private.conversation_events values (
      event.id, event_title, event_description, event_start, event_end, event_location);
  end if;
  return event.id;
end $$;

create function public.event_result(target_event uuid) returns jsonb
language sql stable security definer set search_path = '' set timezone = 'UTC' as $$
  select to_jsonb(e) || (
    select jsonb_build_object(
      'my_response', max(response) filter (where user_id = (select private.caller())),
      'going', count(*) filter (where response = 'going'),
      'maybe', count(*) filter (where response = 'maybe'),
      'declined', count(*) filter (where response = 'declined'))
    from private.event_responses where event_id = e.id
  )
  from private.my_items join private.conversation_events e using (id)
  where e.id = target_event
$$;

create function public.respond_to_event(target_event uuid, answer text) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if private.open_item(target_event) then
    insert into private.event_responses values (target_event, auth.uid(), answer)
    on conflict (event_id, user_id) do update set response = excluded.response;
  end if;
  return public.event_result(target_event);
end $$;

-- The ticket of somebody who isn't coming, or is out of the chat, is worth nothing: no row.
create function public.check_in_event(target_event uuid, attendee uuid)
returns table (display_name text, already_checked_in boolean, event_title text)
language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  event record;
begin
  if not private.open_item(target_event) then
    return;
  end if;
  select title, conversation_id, created_by into event
  from private.conversation_events join private.chat_items using (id)
  where id = target_event;
  if event.created_by <> auth.uid() then
    raise exception 'Only who made this event can check people in.';
  end if;
  if not private.is_member(event.conversation_id, check_in_event.attendee)
    or not exists (
      select from private.event_responses
      where event_id = target_event and user_id = check_in_event.attendee
        and response = 'going'
    )
  then
    return;
  end if;
  insert into private.event_check_ins values (target_event, check_in_event.attendee)
  on conflict do nothing;
  already_checked_in := not found;
  event_title := event.title;
  display_name := (
    select coalesce(p.display_name, username) from private.profiles p
    where id = check_in_event.attendee
  );
  return next;
end $$;

grant execute on function
  public.create_event, public.event_result, public.respond_to_event,
  public.check_in_event
to authenticated;
