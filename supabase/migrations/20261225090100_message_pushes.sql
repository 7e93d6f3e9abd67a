-- Each message is pushed once, with what the server itself says of it.

-- Messages that phones have yet to be told of. The sender's phone asks for that right after
-- sending. A job sees to what is due: the phone never asked, or the pushes didn't get through.
create table private.pending_pushes (
  message_id uuid primary key references public.messages on delete cascade,
  is_taken boolean not null default false,
  due_at timestamptz not null default clock_timestamp() + interval '5 seconds'
);
alter table private.pending_pushes enable row level security;

create function private.expect_push() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.conversation_members m
    join public.device_push_tokens t using (user_id)
    where m.conversation_id = new.conversation_id and m.user_id <> new.sender_id
  ) then
    insert into private.pending_pushes (message_id) values (new.id);
  end if;
  return null;
end $$;
create trigger expect_push after insert on public.messages
  for each row when (new.message_type <> 'system')
  execute function private.expect_push();

-- What to send to whom. It passes through others' hands, so it never has the text.
create function private.message_pushes(message uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  with told as (
    select m.id, m.sender_id, c.id as chat, c.kind, jsonb_strip_nulls(jsonb_build_object(
      'kind', 'message', 'conversationId', c.id, 'messageId', m.id,
      'senderId', m.sender_id, 'senderName', coalesce(p.display_name, p.username),
      'groupName', case c.kind when 'group' then c.title end,
      'messageType', case when s.notifications ->> 'preview' is distinct from 'false'
        then m.message_type end
    )) as record
    from public.messages m
    join public.conversations c on c.id = m.conversation_id
    join private.profiles p on p.id = m.sender_id
    left join public.user_settings s on s.user_id = m.sender_id
    where m.id = message and m.deleted_at is null
  )
  select coalesce(jsonb_agg(jsonb_build_object(
    'to', t.token, 'data', record || jsonb_build_object('recipientId', t.user_id)
  )), '[]')
  from told
  join public.conversation_members m on m.conversation_id = chat and m.user_id <> sender_id
  join public.device_push_tokens t using (user_id)
  left join public.user_settings s using (user_id)
  where coalesce(m.muted_until <= now(), true)
    and s.notifications ->> case kind when 'group' then 'groups' else 'messages' end
      is distinct from 'false'
    and not private.has_blocked(m.user_id, sender_id)
    and not exists (
      select from public.message_receipts r
      where r.message_id = told.id and r.user_id = m.user_id and r.read_at is not null
    )
$$;

-- Whoever takes pushes has half a minute to get them through.
create function public.take_message_push(sender uuid, message uuid)
returns table (message_id uuid, pushes jsonb)
language sql volatile security definer set search_path = '' as $$
  update private.pending_pushes p
  set is_taken = true, due_at = now() + interval '30 seconds'
  where p.message_id = message and not is_taken
    and sender = (select sender_id from public.messages where id = message)
  returning p.message_id, private.message_pushes(p.message_id)
$$;

create function public.take_overdue_pushes()
returns table (message_id uuid, pushes jsonb)
language sql volatile security definer set search_path = '' as $$
  update private.pending_pushes p
  set is_taken = true, due_at = now() + interval '30 seconds'
  where p.message_id in (
    select o.message_id from private.pending_pushes o
    where due_at <= now() order by due_at limit 50 for update skip locked
  )
  returning p.message_id, private.message_pushes(p.message_id)
$$;

create function public.confirm_message_pushes(messages uuid[]) returns void
language sql security definer set search_path = '' as $$
  delete from private.pending_pushes where message_id = any (messages)
$$;

create function private.send_overdue_pushes() returns void
language plpgsql security definer set search_path = '' as $$
begin
  -- By then it is no news any more: phones find it when they look for themselves.
  delete from private.pending_pushes p using public.messages m
  where m.id = p.message_id and m.created_at < now() - interval '10 minutes';
  if exists (select from private.pending_pushes where due_at <= now()) then
    perform private.run_server_function('overdue-pushes');
  end if;
end $$;
select cron.schedule('overdue pushes', '5 seconds', 'select private.send_overdue_pushes()');
-- Every run leaves a row.
select cron.schedule('clear job history', '41 3 * * *',
  $$delete from cron.job_run_details where end_time < now() - interval '1 day'$$);

-- Where to send a request for a chat's key, or null when the sender isn't in the chat.
-- It makes no sound that anybody would want to be spared from.
drop function public.address_push;
create function public.address_key_request(sender uuid, target_conversation uuid)
returns jsonb
language sql volatile security definer set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('user_id', user_id, 'token', token)), '[]')
  from unnest(private.key_givers(target_conversation, sender)) user_id
  join public.device_push_tokens using (user_id)
  where not private.has_blocked(user_id, sender)
  having private.is_member(target_conversation, sender)
$$;

grant execute on function
  public.take_message_push, public.take_overdue_pushes, public.confirm_message_pushes,
  public.address_key_request
to service_role;
