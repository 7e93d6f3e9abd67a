-- Nobody's reports keep those of others from the administrators: neither somebody who
-- sends thousands, nor an error that everybody has at once.

-- Those that have waited longest come first; after ten of one person those of others.
create or replace function public.admin_list_reports()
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

-- The newest three of each error come before further ones; the figures that video calls
-- leave here count as one. Of a bad hour it looks at the last 100,000.
create or replace function public.admin_list_errors(max_rows integer default 100)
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

-- As before, and each day no more than 20 of each person, crashes apart. Phones needn't
-- know: they tell of an error once, and go on.
create or replace function private.cut_client_error() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (
    select count(*) from public.client_errors
    where user_id = new.user_id and created_at > now() - interval '1 day'
      and fatal is not distinct from new.fatal
  ) >= 20 then
    return null;
  end if;
  new.message := left(new.message, 1000);
  new.stack := left(new.stack, 6000);
  new.screen := left(new.screen, 200);
  new.app_version := left(new.app_version, 40);
  new.platform := left(new.platform, 100);
  return new;
end $$;

-- A single call that can't have been spoilt the averages of all.
alter table public.call_quality_reports add constraint measured_values check (
  duration_seconds >= 0 and avg_rtt_ms between 0 and 100000
  and avg_loss_pct between 0 and 100 and poor_pct between 0 and 100
) not valid;
