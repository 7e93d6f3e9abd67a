-- One person's calls don't hide those of all others from the administrators.

-- Each day 100 of each person count. Phones needn't know.
create function private.cut_call_reports() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (
    select count(*) from public.call_quality_reports
    where user_id = new.user_id and created_at > now() - interval '1 day'
  ) >= 100 then
    return null;
  end if;
  return new;
end $$;
create trigger cut_call_reports before insert on public.call_quality_reports
  for each row execute function private.cut_call_reports();

-- As before, but the newest three of each person come before further ones. Of a busy period
-- it looks at the last 10,000.
create or replace function public.admin_call_quality(period_days integer default 7) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_admin();
  return (
    select to_jsonb(summary) || jsonb_build_object('recent', (
      select coalesce(jsonb_agg(to_jsonb(newest)), '[]') from (
        select call.id, call.created_at, person.username, call_type, direction,
          duration_seconds, avg_rtt_ms, avg_loss_pct, jitter_ms, poor_pct, reconnects,
          video_freezes, avg_fps, avg_height, relayed, network, app_version, rating, issues
        from (
          select id from (
            select id, created_at, row_number() over (
              partition by user_id order by created_at desc) as place
            from (
              select id, user_id, created_at from public.call_quality_reports
              where created_at > now() - make_interval(days => period_days)
              order by created_at desc limit 10000
            ) latest
          ) of_each
          order by place > 3, created_at desc limit 25
        ) chosen
        join public.call_quality_reports call on call.id = chosen.id
        left join private.profiles person on person.id = call.user_id
        order by call.created_at desc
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
