-- Whoever says that a file is wrong has none that is right, though they once reported
-- one: the next is kept until they have fetched it.
create or replace function public.report_wrong_file(target_attachment uuid, wrong_path text)
returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
  givers uuid[];
begin
  select array_agg(distinct o.owner_id::uuid) into givers
  from public.attachments a
  join storage.objects o on o.bucket_id = a.storage_bucket
    and o.name = any (array(select private.object_names(a.storage_path, a.part_count)))
  where a.id = target_attachment and a.storage_path = wrong_path
    and a.storage_deleted_at is null and private.is_member(a.conversation_id, me)
    and not private.sent_by(a, o.owner_id::uuid);
  -- What the sender has stored is the file, whatever others say of it.
  if givers is null then
    return;
  end if;
  delete from private.attachment_copies
  where attachment_id = target_attachment and user_id = me;
  insert into private.wrong_copies as known
    (attachment_id, user_id, storage_path, passed_over)
  values (target_attachment, me, wrong_path, givers)
  on conflict (attachment_id, user_id) do update
  set storage_path = wrong_path, asked = '{}', asked_at = null,
    passed_over = case when known.since < now() - interval '30 days' then givers
      else known.passed_over || known.asked || givers end,
    since = case when known.since < now() - interval '30 days' then now()
      else known.since end
  where known.storage_path is distinct from wrong_path
    or known.since < now() - interval '30 days';
  -- The next one is kept for them.
  insert into private.attachment_needs (attachment_id, user_id, asked_at)
  values (target_attachment, me, now())
  on conflict do nothing;
end $$;
