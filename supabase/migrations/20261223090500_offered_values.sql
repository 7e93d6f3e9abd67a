-- Only what the application offers. A stranger could otherwise have a chat vanish after
-- a second, words of both included; where somebody did, the messages stay again.
update public.conversations set disappearing_seconds = null
where disappearing_seconds not in (3600, 86400, 604800, 2592000);
update public.conversations set slow_mode_seconds = 0
where slow_mode_seconds not in (0, 10, 30, 60, 300, 900, 3600);

alter table public.conversations
  drop constraint conversations_disappearing_seconds_check,
  add constraint offered_lifetime
    check (disappearing_seconds in (3600, 86400, 604800, 2592000)),
  drop constraint conversations_slow_mode_seconds_check,
  add constraint offered_slow_mode
    check (slow_mode_seconds in (0, 10, 30, 60, 300, 900, 3600));
