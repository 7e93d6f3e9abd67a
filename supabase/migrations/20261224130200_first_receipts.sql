-- Phones show of their own messages whether anybody has them, and whether anybody has
-- read them. In a large group each has a receipt from everybody.
create function public.list_first_receipts(messages uuid[])
returns table (
  message_id uuid, user_id uuid, delivered_at timestamptz, read_at timestamptz
)
language sql stable security definer set search_path = '' as $$
  select first.*
  from public.messages m
  cross join lateral (
    select r.message_id, r.user_id, r.delivered_at, r.read_at
    from public.message_receipts r
    where r.message_id = m.id and r.user_id <> m.sender_id
    order by r.read_at, r.delivered_at
    limit 1
  ) first
  where m.id = any (messages) and m.sender_id = private.caller()
    and private.is_member(m.conversation_id, m.sender_id)
$$;
grant execute on function public.list_first_receipts to authenticated;
