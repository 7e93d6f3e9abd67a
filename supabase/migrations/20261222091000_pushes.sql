-- Push tokens, and who gets a push.

-- One phone's token stands for all accounts on it.
create table public.device_push_tokens (
  user_id uuid not null references auth.users on delete cascade,
  token text not null,
  platform text,
  updated_at timestamptz not null default now(),
  primary key (user_id, token)
);
alter table public.device_push_tokens enable row level security;
create index device_push_tokens_by_token on public.device_push_tokens (token);
create policy "own tokens" on public.device_push_tokens to authenticated
  using (user_id = (select auth.uid()));
grant select, delete on public.device_push_tokens to authenticated;

-- `keep_user_ids` are the accounts on the phone: they keep the token if they have
-- it and never get it by being named, or anybody could redirect a stranger's pushes.
create function public.claim_push_token(
  push_token text, push_platform text, keep_user_ids uuid[] default null
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  delete from public.device_push_tokens
  where token = push_token and user_id <> me
    and user_id <> all (coalesce(keep_user_ids, '{}'));
  insert into public.device_push_tokens (user_id, token, platform)
  values (me, push_token, push_platform)
  on conflict (user_id, token) do update
  set platform = excluded.platform, updated_at = excluded.updated_at;
end $$;
grant execute on function public.claim_push_token to authenticated;

-- For the server function `push-notify`, which asks in the name of a sender:
-- what to write on the push and where to send it, or null when the sender may not.
create function public.address_push(
  sender uuid, target_conversation uuid, push_kind text, target_message uuid
) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  chat public.conversations;
  is_message constant boolean := push_kind = 'message';
begin
  if not private.is_member(target_conversation, sender)
    or is_message and not exists (
      select from public.messages
      where id = target_message and conversation_id = target_conversation
        and sender_id = sender and message_type <> 'system'
    )
  then
    return null;
  end if;
  select * into chat from public.conversations where id = target_conversation;
  return jsonb_build_object(
    'title', concat_ws(' · ',
      (select coalesce(display_name, username) from private.profiles where id = sender),
      chat.title),
    'targets', (
      select coalesce(jsonb_agg(jsonb_build_object('user_id', t.user_id, 'token', t.token)), '[]')
      from public.conversation_members m
      join public.device_push_tokens t using (user_id)
      left join public.user_settings s using (user_id)
      where m.conversation_id = chat.id and m.user_id <> sender
        and not private.has_blocked(m.user_id, sender)
        -- Pushes that only wake the app make no sound to be spared from.
        and (not is_message or (
          coalesce(m.muted_until <= now(), true)
          and coalesce(s.notifications ->> case chat.kind
            when 'group' then 'groups' else 'messages' end, 'true') <> 'false'
        ))
    ));
end $$;

-- The push relay knows best which phones are gone.
create function public.forget_push_tokens(tokens text[]) returns void
language sql security definer set search_path = '' as $$
  delete from public.device_push_tokens where token = any (tokens)
$$;

grant execute on function public.address_push, public.forget_push_tokens to service_role;
