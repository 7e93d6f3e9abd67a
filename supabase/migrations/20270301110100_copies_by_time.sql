-- For the hourly job. By itself, as nobody can report a copy while it is made.
set local statement_timeout = 0;
create index attachment_copies_by_time on private.attachment_copies (reported_at);
