-- Polls. Votes of people who have left the chat still count.

create table private.polls (
  id uuid primary key references private.chat_items on delete cascade,
  question text not null check (question ~ '\S' and char_length(question) <= 240),
  allows_multiple boolean not null
);
alter table private.polls enable row level security;

create table private.poll_options (
  id uuid primary key default gen_random_uuid(),
  poll_id uuid not null references private.polls on delete cascade,
  position integer not null,
  label text not null check (label ~ '\S' and char_length(label) <= 120),
  unique (poll_id, position)
);
alter table private.poll_options enable row level security;

create table private.poll_votes (
  option_id uuid not null references private.poll_options on delete cascade,
  user_id uuid not null references auth.users on delete cascade,
  primary key (option_id, user_id)
);
alter table private.poll_votes enable row level security;
create index poll_votes_by_user on private.poll_votes (user_id);

create function public.create_poll(
  target_conversation uuid, client_message uuid, question text, labels text[],
  allows_multiple boolean default false
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  poll record;
begin
  if coalesce(cardinality(labels), 0) not between 2 and 20 then
    raise exception 'A poll has 2 to 20 options.';
  end if;
  select * into poll from private.add_item(target_conversation, client_message);
  if poll.is_new then
    insert into private.polls values (poll.id, question, allows_multiple);
    insert into private.poll_options (poll_id, position, label)
    select poll.id, place, label from unnest(labels) with ordinality _ (label, place);
  end if;
  return (
    select jsonb_build_object('id', poll.id, 'options', jsonb_agg(
      jsonb_build_object('id', id, 'label', label) order by position))
    from private.poll_options where poll_id = poll.id
  );
end $$;

create function public.poll_result(target_poll uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', p.id, 'question', p.question, 'allows_multiple', p.allows_multiple,
    -- So far they stay open.
    'closes_at', null,
    'total_votes', sum(votes),
    'options', jsonb_agg(jsonb_build_object(
      'id', o.id, 'label', o.label, 'votes', votes, 'selected_by_me', exists (
        select from private.poll_votes
        where option_id = o.id and user_id = private.caller()
      )) order by o.position))
  from private.my_items
  join private.polls p using (id)
  join private.poll_options o on o.poll_id = p.id
  cross join lateral (
    select count(*) as votes from private.poll_votes where option_id = o.id
  ) counted
  where p.id = target_poll
  group by p.id
$$;

create function public.vote_in_poll(target_poll uuid, target_option uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  if not private.open_item(target_poll) or not exists (
    select from private.poll_options where id = target_option and poll_id = target_poll
  ) then
    return null;
  end if;
  -- The new one first: if the account ends at this moment, neither waits for the other.
  insert into private.poll_votes values (target_option, me) on conflict do nothing;
  delete from private.poll_votes
  where user_id = me and option_id in (
    select o.id from private.poll_options o join private.polls p on p.id = o.poll_id
    where p.id = target_poll and o.id <> target_option and not p.allows_multiple
  );
  return public.poll_result(target_poll);
end $$;

grant execute on function
  public.create_poll, public.poll_result, public.vote_in_poll
to authenticated;
