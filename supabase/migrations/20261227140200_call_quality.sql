-- How good calls were, as both phones measured them, and what people say of them.
create table public.call_quality_reports (
  id uuid primary key,
  user_id uuid not null default auth.uid() references auth.users on delete cascade,
  -- Stays when the chat goes.
  conversation_id uuid not null,
  call_type text not null check (call_type in ('audio', 'video')),
  direction text not null check (direction in ('outgoing', 'incoming')),
  duration_seconds integer not null,
  avg_rtt_ms integer,
  max_rtt_ms integer,
  avg_loss_pct numeric not null,
  max_loss_pct numeric not null,
  jitter_ms integer,
  poor_pct numeric not null,
  reconnects integer not null,
  video_freezes integer not null,
  video_freeze_seconds numeric not null,
  avg_fps numeric,
  avg_height integer,
  relayed boolean not null,
  network text check (char_length(network) <= 50),
  app_version text check (char_length(app_version) <= 100),
  rating integer check (rating between 1 and 5),
  issues text[] check (cardinality(issues) <= 7 and issues <@ array[
    'cant_hear', 'echo', 'robotic', 'delay', 'dropped', 'video_froze', 'video_blurry'
  ]),
  created_at timestamptz not null default now()
);
alter table public.call_quality_reports enable row level security;
create index call_quality_reports_by_user on public.call_quality_reports (user_id);
create policy "own reports" on public.call_quality_reports to authenticated
  using (user_id = (select auth.uid()));
grant select,
  insert (id, user_id, conversation_id, call_type, direction, duration_seconds, avg_rtt_ms,
    max_rtt_ms, avg_loss_pct, max_loss_pct, jitter_ms, poor_pct, reconnects,
    video_freezes, video_freeze_seconds, avg_fps, avg_height, relayed, network,
    app_version),
  update (rating, issues)
  on public.call_quality_reports to authenticated;
