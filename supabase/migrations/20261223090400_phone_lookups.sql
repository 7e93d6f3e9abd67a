-- Finding people by number is for those whose numbers one has. A phone sends its whole
-- address book several times a day; somebody who tries out numbers sends far more.
create table private.phone_lookups (
  user_id uuid primary key references auth.users on delete cascade,
  counted_since timestamptz not null default now(),
  numbers integer not null
);
alter table private.phone_lookups enable row level security;

create function private.count_lookups(added integer) returns void
language plpgsql security definer set search_path = '' as $$
declare
  total integer;
begin
  insert into private.phone_lookups as known (user_id, numbers)
  values (private.caller(), added)
  on conflict (user_id) do update set
    numbers = excluded.numbers + case
      when known.counted_since > now() - interval '1 day' then known.numbers else 0 end,
    counted_since = case
      when known.counted_since > now() - interval '1 day' then known.counted_since
      else now() end
  returning numbers into total;
  if total > 100000 then
    raise exception 'You have looked up very many numbers. Please try again tomorrow.';
  end if;
end $$;

create or replace function public.find_contacts_by_phone(phones text[])
returns table (
  user_id uuid, username text, display_name text, avatar_url text, phone text
)
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  if cardinality(phones) > 2000 then
    raise exception 'Please look up at most 2000 numbers at once.';
  end if;
  perform private.count_lookups(coalesce(cardinality(phones), 0));
  return query
    select p.id, p.username, p.display_name, p.avatar_url, sent.phone
    from (
      select distinct number as phone, regexp_replace(number, '\D', '', 'g') digits
      from unnest(phones) number
    ) sent
    join auth.users u on u.phone in (sent.digits, '+' || sent.digits)
    join public.profiles p on p.id = u.id
    where sent.digits <> '' and (not p.needs_setup or p.id = me);
end $$;
