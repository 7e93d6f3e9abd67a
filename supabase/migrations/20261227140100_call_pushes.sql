-- Pushes that ring sleeping phones, and stop them. One that comes late would ring for a
-- call that is long over, so each has only seconds to arrive.
create function private.push_to_callee(
  caller uuid, callee uuid, record jsonb, seconds integer
) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object(
    'to', t.token, 'ttl', seconds,
    'data', jsonb_strip_nulls(record) || jsonb_build_object('recipientId', callee)
  )), '[]')
  from public.device_push_tokens t
  left join public.user_settings s using (user_id)
  where t.user_id = callee and s.notifications ->> 'calls' is distinct from 'false'
    and not private.has_blocked(callee, caller)
$$;

-- Null when the sender calls nobody in this chat.
create function public.call_pushes(sender uuid, target_conversation uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select private.push_to_callee(sender, i.callee_id, jsonb_build_object(
      'kind', 'call', 'conversationId', i.conversation_id, 'invitationId', i.id,
      'callType', i.call_type, 'callerName', coalesce(p.display_name, p.username),
      'expiresAt',
      to_char(i.expires_at at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')),
    ceil(extract(epoch from i.expires_at - now()))::integer)
  from public.call_invitations i
  join private.profiles p on p.id = i.caller_id
  where i.caller_id = sender and i.conversation_id = target_conversation
    and i.expires_at > now()
$$;

-- By then the invitation is gone. Phones heed only the id of the call that they ring for.
create function public.call_end_pushes(
  sender uuid, target_conversation uuid, invitation uuid
) returns jsonb
language sql stable security definer set search_path = '' as $$
  select private.push_to_callee(sender, other.user_id, jsonb_build_object(
    'kind', 'call_cancel', 'conversationId', c.id, 'invitationId', invitation), 60)
  from public.conversations c
  join public.conversation_members other on other.conversation_id = c.id
  where c.id = target_conversation and c.kind = 'direct' and other.user_id <> sender
    and private.is_member(c.id, sender)
$$;

grant execute on function public.call_pushes, public.call_end_pushes to service_role;
