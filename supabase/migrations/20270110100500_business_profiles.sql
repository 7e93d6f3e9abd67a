-- What people say of their business. The replies are kept and not sent: the server can't
-- encrypt them.
create table public.business_profiles (
  user_id uuid primary key default auth.uid() references auth.users on delete cascade,
  category text not null check (category ~ '\S' and char_length(category) <= 80),
  description text check (char_length(description) <= 1000),
  address text check (char_length(address) <= 240),
  website text check (char_length(website) <= 500),
  welcome_message text check (char_length(welcome_message) <= 500),
  away_message text check (char_length(away_message) <= 500),
  -- Set by hand.
  verified_at timestamptz,
  updated_at timestamptz not null default now()
);
alter table public.business_profiles enable row level security;
create policy "own business profile" on public.business_profiles to authenticated
  using (user_id = (select auth.uid()));
grant select,
  insert (user_id, category, description, address, website, welcome_message,
    away_message, updated_at),
  update (user_id, category, description, address, website, welcome_message,
    away_message, updated_at)
  on public.business_profiles to authenticated;
