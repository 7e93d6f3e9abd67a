-- Pushes wait here until the relay has them: those about a message, which are made when
-- they go out, and others as they are.
alter table private.pending_pushes
  drop constraint pending_pushes_pkey,
  alter message_id drop not null,
  add unique (message_id),
  add column id uuid primary key default gen_random_uuid(),
  add column pushes jsonb,
  add column created_at timestamptz not null default now(),
  add check ((message_id is null) <> (pushes is null));

drop function public.take_message_push, public.take_overdue_pushes,
  public.confirm_message_pushes;

-- Whoever takes pushes has half a minute to get them through.
create function public.take_message_push(sender uuid, message uuid)
returns table (id uuid, pushes jsonb)
language sql volatile security definer set search_path = '' as $$
  update private.pending_pushes p
  set is_taken = true, due_at = now() + interval '30 seconds'
  where p.message_id = message and not is_taken
    and sender = (select sender_id from public.messages m where m.id = message)
  returning p.id, private.message_pushes(p.message_id)
$$;

create function public.take_overdue_pushes()
returns table (id uuid, pushes jsonb)
language sql volatile security definer set search_path = '' as $$
  update private.pending_pushes p
  set is_taken = true, due_at = now() + interval '30 seconds'
  where p.id in (
    select o.id from private.pending_pushes o
    where due_at <= now() order by due_at limit 50 for update skip locked
  )
  returning p.id, coalesce(p.pushes, private.message_pushes(p.message_id))
$$;

create function public.confirm_pushes(taken uuid[]) returns void
language sql security definer set search_path = '' as $$
  delete from private.pending_pushes where id = any (taken)
$$;

create or replace function private.send_overdue_pushes() returns void
language plpgsql security definer set search_path = '' as $$
begin
  -- By then it is no news any more: phones find it when they look for themselves.
  delete from private.pending_pushes p using public.messages m
  where m.id = p.message_id and m.created_at < now() - interval '10 minutes';
  delete from private.pending_pushes
  where message_id is null and created_at < now() - interval '1 day';
  if exists (select from private.pending_pushes where due_at <= now()) then
    perform private.run_server_function('overdue-pushes');
  end if;
end $$;

grant execute on function
  public.take_message_push, public.take_overdue_pushes, public.confirm_pushes
to service_role;
