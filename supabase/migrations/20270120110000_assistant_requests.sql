-- Answers of the assistant cost money, accounts don't. Only how many somebody asked for
-- is kept, nothing of what they were about.
create table private.assistant_requests (
  user_id uuid primary key references auth.users on delete cascade,
  counted_since timestamptz not null default now(),
  requests integer not null
);
alter table private.assistant_requests enable row level security;

-- How many it makes within a day, with those added.
create function public.count_assistant_requests(person uuid, added integer) returns integer
language sql security definer set search_path = '' as $$
  insert into private.assistant_requests as known (user_id, requests)
  values (person, added)
  on conflict (user_id) do update set
    requests = excluded.requests + case
      when known.counted_since > now() - interval '1 day' then known.requests else 0 end,
    counted_since = case
      when known.counted_since > now() - interval '1 day' then known.counted_since
      else now() end
  returning requests
$$;
grant execute on function public.count_assistant_requests to service_role;
