-- What the administrators' dashboard shows: figures, reports, calls and errors. Days are
-- those of UTC; a week and a month are the last 7 and 30 of them, with today.

-- By these it reads the newest, and the daily clean-up finds the oldest.
create index client_errors_by_time on public.client_errors (created_at);
create index call_quality_reports_by_time on public.call_quality_reports (created_at);
create index user_reports_open on public.user_reports (created_at)
  where state = 'open';
-- Nobody who writes may wait for a figure of the dashboard: this kind costs next to nothing.
create index messages_by_day on public.messages using brin (created_at);

-- What people have written today up to a moment. A busy day has millions of messages, too
-- many to count whenever somebody asks.
create table private.message_tally (
  is_only boolean primary key default true check (is_only),
  messages bigint not null default 0,
  until timestamptz not null default '-infinity'
);
alter table private.message_tally enable row level security;
insert into private.message_tally default values;

create function private.count_messages(today timestamptz, moment timestamptz)
returns bigint
language sql stable security definer set search_path = '' as $$
  select case when until >= today then messages else 0 end + (
    select count(*) from public.messages
    where message_type <> 'system'
      and created_at >= greatest(until, today) and created_at < moment)
  from private.message_tally
$$;

-- By a few seconds late: what is being written now may bear an earlier time.
select cron.schedule('count messages', '*/5 * * * *', $$
  update private.message_tally set until = moment,
    messages = private.count_messages(date_trunc('day', moment, 'UTC'), moment)
  from (select now() - interval '10 seconds' as moment) late
$$);

create function public.admin_stats() returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_admin();
  return (
    with today as (
      select date_trunc('day', now(), 'UTC') as start
    ),
    -- Whoever has only typed a number is nobody yet.
    customers as (
      select created_at, verified_at from private.profiles where not needs_setup
    ),
    signups as (
      select (created_at at time zone 'UTC')::date as day, count(*) as count
      from customers, today where created_at >= start - interval '13 days'
      group by 1
    )
    select to_jsonb(people) || to_jsonb(active) || jsonb_build_object(
      'messages_today', private.count_messages(today.start, 'infinity'),
      'signups_by_day', (
        select jsonb_agg(jsonb_build_object('day', day, 'count', coalesce(count, 0))
          order by day)
        from generate_series(0, 13) ago,
          lateral (select (today.start at time zone 'UTC')::date - ago as day) days
          left join signups using (day)))
    from today, lateral (
      select count(*) as users_total,
        count(*) filter (where created_at >= start) as users_today,
        count(*) filter (where created_at >= start - interval '6 days') as users_week,
        count(*) filter (where created_at >= start - interval '29 days') as users_month,
        count(verified_at) as verified
      from customers
    ) people, lateral (
      select count(*) filter (where last_seen_at >= start) as active_today,
        count(*) as active_week
      from private.user_activity where last_seen_at >= start - interval '6 days'
    ) active
  );
end $$;

-- Those that have waited longest come first; after ten of one person those of others, so
-- that nobody's hide theirs. Of the chat they hold the words that were reported, and
-- nothing else.
create function public.admin_list_reports()
returns table (
  id uuid, reason text, details text, message_text text, created_at timestamptz,
  reporter_username text, target_user_id uuid, target_username text, target_name text,
  target_report_count bigint
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_admin();
  return query
    with chosen as (
      select report.* from (
        select waiting.id, row_number() over (
          partition by waiting.reporter_id order by waiting.created_at, waiting.id) as place
        from public.user_reports waiting where waiting.state = 'open'
      ) queue
      join public.user_reports report on report.id = queue.id
      order by queue.place > 10, report.created_at, report.id limit 200
    ),
    totals as (
      select reported_user_id, count(*) as reports from public.user_reports
      where reported_user_id in (select chosen.reported_user_id from chosen)
      group by reported_user_id
    )
    select report.id, report.reason, report.details, report.message_text,
      report.created_at, reporter.username, target.id, target.username,
      target.display_name, coalesce(totals.reports, 0)
    from chosen report
    left join totals using (reported_user_id)
    left join private.profiles reporter on reporter.id = report.reporter_id
    left join private.profiles target on target.id = report.reported_user_id
    order by report.created_at, report.id;
end $$;

-- Whoever got no answer may try again.
create function public.admin_resolve_report(report_id uuid, action text)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.require_admin();
  if action is null or action not in ('resolved', 'dismissed') then
    raise exception 'A report is resolved or dismissed.';
  end if;
  update public.user_reports set state = action
  where id = report_id and state in ('open', action);
  if not found then
    raise exception 'Somebody has closed this report already.';
  end if;
end $$;

-- The newest three of each error come before further ones; the figures that video calls
-- leave here count as one. Of a bad hour it looks at the last 100,000.
create function public.admin_list_errors(max_rows integer default 100)
returns table (
  id uuid, username text, message text, stack text, screen text, app_version text,
  platform text, fatal boolean, created_at timestamptz
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_admin();
  return query
    with chosen as (
      select alike.id from (
        select newest.id, newest.created_at, row_number() over (
          partition by case when newest.message like '[call] video stats %' then ''
            else regexp_replace(newest.message, '\d+', '', 'g') end
          order by newest.created_at desc) as place
        from (
          select error.id, error.message, error.created_at from public.client_errors error
          order by error.created_at desc limit 100000
        ) newest
      ) alike
      order by alike.place > 3, alike.created_at desc
      limit least(greatest(max_rows, 0), 500)
    )
    select error.id, person.username, error.message, error.stack, error.screen,
      error.app_version, error.platform, error.fatal, error.created_at
    from chosen
    join public.client_errors error on error.id = chosen.id
    left join private.profiles person on person.id = error.user_id
    order by error.created_at desc;
end $$;

-- Both phones of a call measure it, and both count.
create function public.admin_call_quality(period_days integer default 7) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_admin();
  return (
    select to_jsonb(summary) || jsonb_build_object('recent', (
      select coalesce(jsonb_agg(to_jsonb(newest)), '[]') from (
        select call.id, call.created_at, person.username, call_type, direction,
          duration_seconds, avg_rtt_ms, avg_loss_pct, jitter_ms, poor_pct, reconnects,
          video_freezes, avg_fps, avg_height, relayed, network, app_version, rating, issues
        from public.call_quality_reports call
        left join private.profiles person on person.id = call.user_id
        where call.created_at > now() - make_interval(days => period_days)
        order by call.created_at desc limit 25
      ) newest))
    from (
      select count(*) as calls,
        count(*) filter (where call_type = 'video') as video_calls,
        avg(rating) as avg_rating,
        count(rating) as ratings,
        count(*) filter (where poor_pct >= 20 or reconnects > 0 or avg_loss_pct >= 5
          or rating <= 2) as poor_calls,
        avg(avg_rtt_ms) as avg_rtt_ms,
        avg(avg_loss_pct) as avg_loss_pct,
        count(*) filter (where call_type = 'video' and video_freezes > 0) as freeze_calls,
        count(*) filter (where relayed) as relayed_calls
      from public.call_quality_reports
      where created_at > now() - make_interval(days => period_days)
    ) summary
  );
end $$;

grant execute on function public.admin_stats, public.admin_list_reports,
  public.admin_resolve_report, public.admin_list_errors, public.admin_call_quality
to authenticated;
