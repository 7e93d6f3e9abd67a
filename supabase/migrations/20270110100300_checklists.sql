-- Lists that everybody in a chat ticks off and adds to.

create table private.checklists (
  id uuid primary key references private.chat_items on delete cascade,
  title text not null check (title ~ '\S' and char_length(title) <= 240)
);
alter table private.checklists enable row level security;

create table private.checklist_items (
  id uuid primary key default gen_random_uuid(),
  checklist_id uuid not null references private.checklists on delete cascade,
  position integer not null,
  label text not null check (label ~ '\S' and char_length(label) <= 120),
  done_at timestamptz,
  -- Stays when the account goes.
  done_by uuid,
  unique (checklist_id, position)
);
alter table private.checklist_items enable row level security;

create function private.check_list_length(length bigint) returns void
language plpgsql immutable set search_path = '' as $$
begin
  if length > 500 then
    raise exception 'A list has at most 500 items.';
  end if;
end $$;

create function public.create_checklist(
  target_conversation uuid, client_message uuid, list_title text, labels text[]
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  list record;
begin
  if coalesce(cardinality(labels), 0) = 0 then
    raise exception 'Add at least one item.';
  end if;
  perform private.check_list_length(cardinality(labels));
  select * into list from private.add_item(target_conversation, client_message);
  if list.is_new then
    insert into private.checklists values (list.id, list_title);
    insert into private.checklist_items (checklist_id, position, label)
    select list.id, place, label from unnest(labels) with ordinality _ (label, place);
  end if;
  return list.id;
end $$;

create function public.checklist_state(target_checklist uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', l.id, 'title', l.title, 'items', (
    select jsonb_agg(jsonb_build_object(
      'id', id, 'label', label, 'done', done_at is not null, 'done_by', done_by
    ) order by position)
    from private.checklist_items where checklist_id = l.id
  ))
  from private.my_items join private.checklists l using (id)
  where l.id = target_checklist
$$;

-- Says what is to be, not that it changes: two who tick the same item leave it ticked.
create function public.set_checklist_item(target_item uuid, is_done boolean) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  list uuid := (select checklist_id from private.checklist_items where id = target_item);
begin
  if private.open_item(list) then
    update private.checklist_items set
      done_at = case when is_done then now() end,
      done_by = case when is_done then auth.uid() end
    where id = target_item and (done_at is not null) <> is_done;
  end if;
  return public.checklist_state(list);
end $$;

-- Phones choose the id, so that trying again adds no second.
create function public.add_checklist_item(
  target_checklist uuid, new_item uuid, item_label text
) returns jsonb
language plpgsql security definer set search_path = '' as $$
begin
  if private.open_item(target_checklist) then
    -- A statement of its own: it sees what came while the one before waited.
    if not exists (select from private.checklist_items where id = new_item) then
      perform private.check_list_length(count(*) + 1) from private.checklist_items
      where checklist_id = target_checklist;
      insert into private.checklist_items (id, checklist_id, position, label)
      select new_item, target_checklist, max(position) + 1, item_label
      from private.checklist_items where checklist_id = target_checklist;
    end if;
  end if;
  return public.checklist_state(target_checklist);
end $$;

grant execute on function
  public.create_checklist, public.checklist_state, public.set_checklist_item,
  public.add_checklist_item
to authenticated;
