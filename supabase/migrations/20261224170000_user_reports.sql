-- What people report to the moderators. Nobody reads it, neither who reported nor who
-- was reported. A report outlives its chat and message, but not the two accounts.
create table public.user_reports (
  id uuid primary key default gen_random_uuid(),
  reporter_id uuid not null default auth.uid()
    references auth.users on delete cascade,
  reported_user_id uuid references auth.users on delete cascade,
  conversation_id uuid,
  message_id uuid,
  reason text not null check (char_length(reason) <= 100),
  details text check (char_length(details) <= 4000),
  message_text text check (char_length(message_text) <= 4000),
  state text not null default 'open'
    check (state in ('open', 'resolved', 'dismissed')),
  created_at timestamptz not null default now(),
  constraint names_something
    check (num_nonnulls(reported_user_id, conversation_id, message_id) > 0)
);
create index user_reports_by_reporter on public.user_reports (reporter_id);
create index user_reports_by_reported on public.user_reports (reported_user_id);

alter table public.user_reports enable row level security;
create policy "own reports" on public.user_reports for insert to authenticated
  with check (reporter_id = (select auth.uid()));
grant insert (reporter_id, reported_user_id, conversation_id, message_id, reason,
    details, message_text)
  on public.user_reports to authenticated;
