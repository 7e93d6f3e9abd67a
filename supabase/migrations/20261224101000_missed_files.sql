-- Somebody wants files that were deleted on their phone. What the server has let go of
-- by then, it asks other phones for.
create function public.miss_attachments(ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  me uuid := private.caller();
begin
  if cardinality(ids) > 500 then
    raise exception 'Please name at most 500 files at once.';
  end if;
  delete from private.attachment_copies
  where user_id = me and attachment_id = any (ids);
  insert into private.attachment_needs (attachment_id, user_id)
  select a.id, me from public.attachments a
  where a.id = any (ids) and a.storage_deleted_at is not null
    and private.is_member(a.conversation_id, me)
  on conflict do nothing;
end $$;
grant execute on function public.miss_attachments to authenticated;
