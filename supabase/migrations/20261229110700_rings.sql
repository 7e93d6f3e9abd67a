-- One person rings another at most five times a minute, in calls of all kinds together.
-- What is more rings nowhere: to the caller it is a call that nobody answers.
create table private.rings (
  id uuid primary key default gen_random_uuid(),
  caller_id uuid not null references auth.users on delete cascade,
  callee_id uuid not null references auth.users on delete cascade,
  -- An invitation, or a room.
  call_id uuid not null,
  rung_at timestamptz not null default now(),
  -- A phone that is awake hears of it at once, one that sleeps by a push.
  told boolean not null,
  pushed boolean not null,
  -- Whose phones have said by a push that the call is over.
  stopped_by uuid[] not null default '{}'
);
alter table private.rings enable row level security;
create index rings_by_caller on private.rings (caller_id, callee_id, rung_at);
create index rings_by_callee on private.rings (callee_id);
create index rings_by_call on private.rings (call_id);

-- Those of the people for whom it rings now. Of one ring a phone is told once, and gets
-- one push.
create function private.ring(
  caller uuid, callees uuid[], call uuid, by_push boolean default false
) returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare
  callee uuid;
  rung uuid[] := '{}';
begin
  -- Both may be asked for at the same moment: one after the other.
  perform from private.profiles where id = caller for no key update;
  foreach callee in array callees loop
    update private.rings
    set told = told or not by_push, pushed = pushed or by_push
    where id = (
      select id from private.rings
      where caller_id = caller and callee_id = callee and call_id = call
        and case when by_push
          then not pushed and rung_at > now() - interval '1 minute'
          else not told and rung_at > now() - interval '10 seconds'
        end
      order by rung_at limit 1
    );
    if not found then
      insert into private.rings (caller_id, callee_id, call_id, told, pushed)
      select caller, callee, call, not by_push, by_push
      from private.rings
      where caller_id = caller and callee_id = callee
        and rung_at > now() - interval '1 minute'
      having count(*) < 5
        -- Older phones ask for the push first, but not for another one.
        and not (by_push and coalesce(bool_or(call_id = call), false));
    end if;
    if found then rung := rung || callee; end if;
  end loop;
  return rung;
end $$;

-- The last word about a call may come after hours.
select cron.schedule('clear old rings', '41 3 * * *',
  $$delete from private.rings where rung_at < now() - interval '1 day'$$);

-- An invitation without a callee is one that doesn't ring.
alter table public.call_invitations alter column callee_id drop not null;

create or replace function public.create_call_invitation(
  target_conversation_id uuid, target_call_type text, target_offer_sdp text
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  callee uuid;
  invitation uuid := gen_random_uuid();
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
    (id, conversation_id, caller_id, callee_id, call_type, offer_sdp)
  values (
    invitation, target_conversation_id, me,
    (private.ring(me, array[callee], invitation))[1], target_call_type, target_offer_sdp);
  return jsonb_build_object('id', invitation);
end $$;

-- Null when the sender calls nobody in this chat, or has asked for it already.
create or replace function public.call_pushes(sender uuid, target_conversation uuid)
returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  call public.call_invitations;
begin
  select * into call from public.call_invitations
  where caller_id = sender and conversation_id = target_conversation
    and callee_id is not null and expires_at > now()
  order by created_at desc limit 1;
  if call.id is null
    or private.ring(sender, array[call.callee_id], call.id, by_push => true) = '{}'
  then
    return null;
  end if;
  return private.push_to_callee(sender, call.callee_id, jsonb_build_object(
      'kind', 'call', 'conversationId', call.conversation_id, 'invitationId', call.id,
      'callType', call.call_type,
      'callerName', (
        select coalesce(display_name, username) from private.profiles where id = sender
      ),
      'expiresAt',
      to_char(call.expires_at at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')),
    ceil(extract(epoch from call.expires_at - now()))::integer);
end $$;

-- By then the invitation is gone. Phones heed only the id of the call that they ring for,
-- and each of the two says so once.
create or replace function public.call_end_pushes(
  sender uuid, target_conversation uuid, invitation uuid
) returns jsonb
language sql security definer set search_path = '' as $$
  with stopped as (
    update private.rings set stopped_by = stopped_by || sender
    where call_id = invitation and sender in (caller_id, callee_id)
      and sender <> all (stopped_by)
    returning caller_id, callee_id
  )
  select private.push_to_callee(sender, other.user_id, jsonb_build_object(
    'kind', 'call_cancel', 'conversationId', c.id, 'invitationId', invitation), 60)
  from stopped
  join public.conversation_members other
    on other.user_id in (caller_id, callee_id) and other.user_id <> sender
  join public.conversations c on c.id = other.conversation_id
  where c.id = target_conversation and c.kind = 'direct'
    and private.is_member(c.id, sender)
$$;
