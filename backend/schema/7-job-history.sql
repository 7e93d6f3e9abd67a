-- pg_cron notes every run here. The program doesn't, but a job clears it.
create table cron.job_run_details (end_time timestamptz);
