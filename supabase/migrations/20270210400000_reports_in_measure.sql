-- Nobody's reports keep those of others from the administrators: neither somebody who
-- sends thousands, nor an error that everybody has at once.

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
