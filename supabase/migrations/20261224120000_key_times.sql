-- After a departure one new key serves all: whoever writes next takes the newest if it
-- was made later. Copies of it may be younger than the key itself.
alter table private.key_epochs
  add made_at timestamptz not null default clock_timestamp();
update private.key_epochs e set made_at = coalesce(
  (select min(k.created_at) from public.conversation_session_keys k
   where k.conversation_id = e.conversation_id and k.key_epoch = e.key_epoch),
  'epoch');

create function public.get_newest_key_epoch(target_conversation uuid)
returns table (key_epoch bigint, made_at timestamptz)
language plpgsql stable security definer set search_path = '' set timezone = 'UTC' as $$
begin
  perform private.require_member(target_conversation);
  return query
    select e.key_epoch, e.made_at from private.key_epochs e
    where e.conversation_id = target_conversation
    order by e.key_epoch desc limit 1;
end $$;
grant execute on function public.get_newest_key_epoch to authenticated;
