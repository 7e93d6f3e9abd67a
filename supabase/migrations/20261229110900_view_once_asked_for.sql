-- A view-once message that was never opened gets its file back like every other. Who has
-- opened it, or has sent it, can't see it any more: nobody's phone is asked for them.

create function private.may_need() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.attachments a join public.messages m on m.id = a.message_id
    where a.id = new.attachment_id
      and m.message_type in ('view_once_image', 'view_once_voice')
      and (m.sender_id = new.user_id or exists (
        select from public.view_once_opens
        where message_id = m.id and user_id = new.user_id
      ))
  ) then
    return null;
  end if;
  return new;
end $$;
create trigger may_need before insert on private.attachment_needs
  for each row execute function private.may_need();

create function private.end_need() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from private.attachment_needs n using public.attachments a
  where a.message_id = new.message_id
    and n.attachment_id = a.id and n.user_id = new.user_id;
  return null;
end $$;
create trigger end_need after insert on public.view_once_opens
  for each row execute function private.end_need();

-- Whoever has opened it has no file of it left, though they once reported one.
create function private.can_give(attachment uuid, person uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.holds_copy(attachment, person) and not exists (
    select from public.attachments a
    join public.view_once_opens o on o.message_id = a.message_id
    where a.id = attachment and o.user_id = person
  )
$$;

create or replace function private.may_restore(attachment public.attachments)
returns boolean
language sql stable security definer set search_path = '' as $$
  select attachment.storage_deleted_at is not null
    and private.is_member(attachment.conversation_id, auth.uid())
    and private.can_give(attachment.id, auth.uid())
$$;

-- Whom to ask next for which removed files: one holder at a time, the next one
-- after an hour, and nobody once all were asked. An earlier holder may have put
-- back half a file: `objects` are the names to clear before the new one begins.
create or replace function public.next_media_requests()
returns table (holder uuid, attachment_ids uuid[], objects jsonb, tokens text[])
language sql security definer set search_path = '' as $$
  with due as (
    select attachment_id from private.attachment_needs
    group by attachment_id
    having coalesce(max(asked_at), '-infinity') < now() - interval '1 hour'
    order by random() limit 5000
  ),
  waiting as (
    select a.id, a.conversation_id, a.storage_bucket,
      array(select private.object_names(a.storage_path, a.part_count)) as names,
      array(
        select unnest(asked) from private.attachment_needs where attachment_id = a.id
      ) as asked
    from due join public.attachments a on a.id = due.attachment_id
    where a.storage_deleted_at is not null
  ),
  chosen as (
    select w.*, h.user_id as holder,
      row_number() over (partition by h.user_id order by w.id) as place
    from waiting w
    left join lateral (
      select m.user_id from public.conversation_members m
      left join private.user_activity seen using (user_id)
      where m.conversation_id = w.conversation_id and m.user_id <> all (w.asked)
        and private.can_give(w.id, m.user_id)
      order by seen.last_seen_at desc nulls last limit 1
    ) h on true
    where not exists (
      select from private.objects_to_remove
      where bucket = w.storage_bucket and name = any (w.names)
    )
  ),
  given_up as (
    delete from private.attachment_needs
    where attachment_id in (select id from chosen where holder is null)
  ),
  asked as (
    update private.attachment_needs n
    set asked = chosen.asked || chosen.holder, asked_at = now()
    from chosen
    where n.attachment_id = chosen.id and chosen.holder is not null and chosen.place <= 50
  )
  select holder, array_agg(id),
    jsonb_agg(jsonb_build_object('bucket', storage_bucket, 'names', names)),
    array(select token from public.device_push_tokens where user_id = holder)
  from chosen
  where holder is not null and place <= 50
  group by holder
$$;
