-- A message has room for 20 reactions of each person, and a reaction is one emoji, not
-- words. The longest that are offered have 8 signs.
alter table public.message_reactions drop constraint message_reactions_emoji_check;
alter table public.message_reactions add constraint one_emoji check (
  char_length(emoji) between 1 and 8 and emoji !~ '[^0-9#*©®\u200d-\U0010ffff]'
) not valid;

create function private.limit_reactions() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if (
    select count(*) from public.message_reactions
    where message_id = new.message_id and user_id = new.user_id
  ) >= 20 then
    raise exception 'This message has 20 reactions of yours already.';
  end if;
  return new;
end $$;
create trigger limit_reactions before insert on public.message_reactions
  for each row execute function private.limit_reactions();
