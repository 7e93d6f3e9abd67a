-- Two runs of the job may overlap. One that had read its list before the other was done
-- would remove a file once more that a phone had put back meanwhile. So each run takes
-- the names that it removes, and only later ones take those that it never confirmed.
alter table private.objects_to_remove add column taken_at timestamptz;

drop function public.list_objects_to_remove();
create function public.list_objects_to_remove()
returns table (bucket text, names text[])
language sql security definer set search_path = '' as $$
  with taken as (
    update private.objects_to_remove o set taken_at = now()
    from (
      select next.bucket, next.name from private.objects_to_remove next
      where coalesce(taken_at, '-infinity') < now() - interval '10 minutes'
      limit 1000 for update skip locked
    ) free
    where o.bucket = free.bucket and o.name = free.name
    returning o.bucket, o.name
  )
  select bucket, array_agg(name) from taken group by bucket
$$;
grant execute on function public.list_objects_to_remove to service_role;
