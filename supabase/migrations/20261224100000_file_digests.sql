-- The sender's phone says what is in a file, so that nobody can bring back another one in
-- its place. Like the rest of the row it is written once.
alter table public.attachments
  add column digest text check (char_length(digest) <= 100);
grant insert (digest) on public.attachments to authenticated;
