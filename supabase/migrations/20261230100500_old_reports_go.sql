-- What phones report helps with the releases of these months.
select cron.schedule('clear old reports', '47 3 * * *', $$
  delete from public.client_errors where created_at < now() - interval '90 days';
  delete from public.call_quality_reports where created_at < now() - interval '90 days'
$$);
