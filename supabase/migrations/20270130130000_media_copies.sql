-- The copies of files in somebody's backup. The storage service tells of a thousand at a
-- time, and looks through the whole folder for each answer: of 50,000 it told in 16 s.

create function private.own_media_copies()
returns table (name text, bytes bigint, created_at timestamptz)
language sql stable security definer set search_path = '' as $$
  select split_part(o.name, '/', 3), coalesce((o.metadata ->> 'size')::bigint, 0),
    o.created_at
  from storage.objects o, private.caller() me
  where o.bucket_id = 'encrypted-backups'
    and o.name > me || '/media/' and o.name < me || '/media0'
$$;

create function public.list_media_copies() returns jsonb
language sql stable security definer set search_path = '' set timezone = 'UTC' as $$
  select coalesce(
    jsonb_agg(jsonb_build_array(name, bytes, created_at) order by name), '[]')
  from private.own_media_copies()
$$;

-- Enough to see whether a phone has to look through them. By `now` it tells later ones
-- from earlier ones, whatever its own clock says.
create function public.sum_up_media_copies() returns jsonb
language sql stable security definer set search_path = '' set timezone = 'UTC' as $$
  select jsonb_build_object(
    'files', count(distinct split_part(name, '.', 1)), 'bytes', coalesce(sum(bytes), 0),
    'now', now())
  from private.own_media_copies()
$$;

grant execute on function public.list_media_copies, public.sum_up_media_copies
to authenticated;
