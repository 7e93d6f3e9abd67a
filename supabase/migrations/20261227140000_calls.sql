-- Calls between two people. The caller's phone leaves an invitation here: one that sleeps
-- can still ring for it, and it proves who calls whom.

create table public.call_invitations (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references public.conversations on delete cascade,
  caller_id uuid not null constraint call_invitations_caller_id_fkey
    references private.profiles on delete cascade,
  callee_id uuid not null references auth.users on delete cascade,
  call_type text not null check (call_type in ('audio', 'video')),
  offer_sdp text not null check (char_length(offer_sdp) <= 100000),
  created_at timestamptz not null default now(),
  -- The caller gives up after 45 seconds.
  expires_at timestamptz not null default now() + interval '60 seconds'
);
alter table public.call_invitations enable row level security;
create index call_invitations_by_callee on public.call_invitations (callee_id, created_at);
create index call_invitations_by_caller on public.call_invitations (caller_id);
create index call_invitations_by_chat on public.call_invitations (conversation_id);
create policy "own calls" on public.call_invitations to authenticated
  using ((select auth.uid()) in (caller_id, callee_id));
grant select, delete on public.call_invitations to authenticated;

-- Phones say these refusals in their own language, by the code. A block reads like the
-- settings of somebody who takes no calls.
create function private.check_callee(callee uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if callee is null then
    raise exception 'This person is not here any more.';
  end if;
  if private.has_blocked(auth.uid(), callee) then
    raise exception 'Unblock this person to call them.' using errcode = 'CALL2';
  end if;
  if not private.allows(callee, auth.uid(), 'who_can_call') then
    raise exception 'The settings of % don''t let you call them.',
      (select coalesce(display_name, username, 'this person')
       from private.profiles where id = callee)
      using errcode = 'CALL1';
  end if;
end $$;

create function private.require_direct_chat(conversation uuid) returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.require_member(conversation);
  if not exists (
    select from public.conversations where id = conversation and kind = 'direct'
  ) then
    raise exception 'Only two people can call each other.';
  end if;
end $$;

create function public.create_call_invitation(
  target_conversation_id uuid, target_call_type text, target_offer_sdp text
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  callee uuid;
  invitation uuid;
begin
  perform private.require_direct_chat(target_conversation_id);
  select user_id into callee from public.conversation_members
  where conversation_id = target_conversation_id and user_id <> me;
  perform private.check_callee(callee);
  -- Whoever calls again has given up the call before, whether their phone could say so or
  -- not. It isn't missed twice.
  delete from public.call_invitations
  where conversation_id = target_conversation_id and caller_id = me and expires_at > now();
  insert into public.call_invitations
    (conversation_id, caller_id, callee_id, call_type, offer_sdp)
  values (target_conversation_id, me, callee, target_call_type, target_offer_sdp)
  returning id into invitation;
  return jsonb_build_object('id', invitation);
end $$;

-- What a chat says about a call, told once by the caller's phone when it is over. A phone
-- that never heard whether this arrived asks again with the same `call_id`.
create function public.log_call(
  target_conversation uuid, call_type text, outcome text, duration_seconds integer,
  call_id uuid default gen_random_uuid()
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  perform private.require_direct_chat(target_conversation);
  if call_type not in ('voice', 'video')
    or outcome not in ('completed', 'declined', 'missed')
    or duration_seconds not between 0 and 604800
  then
    raise exception 'This is no call.';
  end if;
  if private.is_blocked_in(target_conversation, me) then
    raise exception 'This call can''t be noted.';
  end if;
  perform private.write_system_message(target_conversation, me, jsonb_build_object(
    'event', 'call', 'call_type', call_type, 'outcome', outcome,
    'duration', duration_seconds), call_id);
end $$;

-- Now a note can be given an id, and is then written once.
drop function private.write_system_message;
create function private.write_system_message(
  conversation uuid, actor uuid, happening jsonb, note uuid default gen_random_uuid()
) returns void
language sql security definer set search_path = '' as $$
  insert into public.messages
    (conversation_id, client_message_id, sender_id, message_type, content)
  values (conversation, note, actor, 'system', happening::text)
  on conflict (conversation_id, client_message_id) do nothing;
  update public.conversations set created_at = updated_at
  where id = conversation and kind = 'direct' and not exists (
    select from public.messages
    where conversation_id = conversation and message_type <> 'system'
  );
$$;

grant execute on function public.create_call_invitation, public.log_call to authenticated;

-- Everybody may ring a phone that hasn't blocked them; only its owner hears it.
create function private.may_signal(topic text) returns boolean
language sql stable security definer set search_path = '' as $$
  select topic like 'call:%' and not exists (
    select from public.blocked_users
    where blocked_id = auth.uid() and topic = 'call:' || blocker_id
  )
$$;
grant execute on function private.may_signal to authenticated;
create policy "hear own calls" on realtime.messages for select to authenticated
  using ((select realtime.topic()) = 'call:' || (select auth.uid()));
create policy "signal calls" on realtime.messages for insert to authenticated
  with check (private.may_signal((select realtime.topic())));

-- Sooner would lose missed calls of phones that were away.
select cron.schedule('clear old calls', '31 3 * * *',
  $$delete from public.call_invitations where expires_at < now() - interval '30 days'$$);
