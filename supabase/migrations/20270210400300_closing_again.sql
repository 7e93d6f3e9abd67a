-- As before, and whoever got no answer may try again.
create or replace function public.admin_resolve_report(report_id uuid, action text)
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
