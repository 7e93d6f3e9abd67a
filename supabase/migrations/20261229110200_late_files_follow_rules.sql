-- A photo that was announced long ago, and whose file was held back, would be another
-- way to say something new where only admins write. A file that is on its way when that
-- begins still arrives.
create function private.check_late_file() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.messages message
    join public.conversations c on c.id = message.conversation_id
    join public.conversation_members m
      on m.conversation_id = c.id and m.user_id = message.sender_id
    where message.id = new.message_id and m.role = 'member' and c.admins_only_send
      and message.created_at < now() - interval '1 day'
  ) then
    raise insufficient_privilege using message = 'Only admins can write in this group.';
  end if;
  return new;
end $$;
create trigger check_late_file before insert on public.attachments
  for each row when (current_user = 'authenticated')
  execute function private.check_late_file();
