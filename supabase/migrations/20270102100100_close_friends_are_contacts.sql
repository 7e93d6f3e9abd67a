-- Who is taken off the contacts is on no list any more from which the person could take them
-- off the close friends, too.
create function private.forget_close_friend() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.close_friends
  where owner_id = old.owner_user_id and friend_id = old.contact_user_id;
  return null;
end $$;
create trigger forget_close_friend after delete on public.contacts
  for each row execute function private.forget_close_friend();
