-- A phone's push token ends with the session that claimed it.

-- No phone has claimed one yet.
delete from public.device_push_tokens;
alter table public.device_push_tokens
  add session_id uuid not null references auth.sessions on delete cascade;
create index device_push_tokens_by_session on public.device_push_tokens (session_id);

-- `keep_user_ids` are the accounts on the phone: they keep the token if they have
-- it and never get it by being named, or anybody could redirect a stranger's pushes.
create or replace function public.claim_push_token(
  push_token text, push_platform text, keep_user_ids uuid[] default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  delete from public.device_push_tokens
  where token = push_token and user_id <> me
    and user_id <> all (coalesce(keep_user_ids, '{}'));
  -- Whoever has just signed out may still ask, and gets none.
  insert into public.device_push_tokens (user_id, token, platform, session_id)
  select me, push_token, push_platform, id
  from auth.sessions where id::text = auth.jwt() ->> 'session_id'
  on conflict (user_id, token) do update set
    platform = excluded.platform, updated_at = excluded.updated_at,
    session_id = excluded.session_id;
  -- Nobody has so many phones, and each of them costs a push for every message.
  delete from public.device_push_tokens
  where user_id = me and token in (
    select token from public.device_push_tokens
    where user_id = me order by updated_at desc offset 10
  );
end $$;
