-- A project's secret key is no token that anybody signed: it goes out as `apikey`.
create or replace function private.run_server_function(function_name text) returns void
language sql security definer set search_path = '' as $$
  select net.http_post(
    url := project.decrypted_secret || '/functions/v1/' || function_name,
    headers := jsonb_build_object(
      'Content-Type', 'application/json', 'apikey', key.decrypted_secret),
    timeout_milliseconds := 60000)
  from vault.decrypted_secrets project, vault.decrypted_secrets key
  where project.name = 'project_url' and key.name = 'service_role_key'
$$;
