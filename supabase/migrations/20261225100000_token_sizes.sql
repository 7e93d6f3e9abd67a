-- The push relay takes no list that is too large, so one huge token would keep a
-- message from everybody else in the chat.
delete from public.device_push_tokens where char_length(token) > 200;
alter table public.device_push_tokens add constraint row_fits check (
  char_length(token) <= 200 and char_length(platform) <= 50
) not valid;
