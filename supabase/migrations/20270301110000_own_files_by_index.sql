-- Whoever lists their own backups finds them by the index, however many files others have.

-- Postgres goes by the index only while it expects few files by the other policies, too.
-- All names begin with somebody's id, so these bounds leave none out; but it can't know
-- that. Otherwise it would read everybody's backups as soon as the chats have many files.
do $$
declare
  reading record;
begin
  for reading in
    select policyname, qual from pg_policies
    where schemaname = 'storage' and tablename = 'objects' and policyname in (
      'read files of own chats', 'see pictures', 'see files of statuses',
      'administrators see documents')
  loop
    execute format(
      'alter policy %I on storage.objects using (
        name between (select ''0'') and (select ''g'') and %s)',
      reading.policyname, reading.qual);
  end loop;
end $$;

-- As before, but whose sign-in has ended hears that also of a file that isn't there, where
-- no row asks: Postgres asks for what follows "or" itself, to estimate how many it finds.
alter policy "only while signed in" on storage.objects using (
  (select private.has_session()) or (bucket_id is not null) = private.require_session()
);

-- Which of these are stored already. To list the folder of a chat, the storage service
-- looks through the files of all chats.
create function public.find_objects(bucket text, paths text[]) returns text[]
language sql stable set search_path = '' as $$
  select array(
    select name from storage.objects where bucket_id = bucket and name = any (paths))
$$;
grant execute on function public.find_objects to authenticated;
