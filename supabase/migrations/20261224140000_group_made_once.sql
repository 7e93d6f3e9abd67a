-- A phone that never heard whether its group was made asks again with the same
-- `request`. Whoever asks is part of the group's id: nobody can name another's.
drop function public.create_group_conversation(text, uuid[]);

create function public.create_group_conversation(
  group_title text, member_ids uuid[], request uuid default gen_random_uuid()
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  others uuid[] := array(
    select distinct id from unnest(member_ids) id where id <> me
  );
  chat uuid := md5(me::text || request)::uuid;
begin
  if others = '{}' then
    raise exception 'Please choose at least one other person.';
  end if;
  insert into public.conversations (id, kind, title, created_by)
  values (chat, 'group', private.check_title(group_title), me)
  on conflict (id) do nothing;
  if not found then
    return chat;
  end if;
  perform private.refuse_unwilling(others);
  insert into public.conversation_members (conversation_id, user_id, role)
  select chat, me, 'owner'
  union all
  select chat, id, 'member' from unnest(others) id;
  return chat;
end $$;
grant execute on function public.create_group_conversation to authenticated;
