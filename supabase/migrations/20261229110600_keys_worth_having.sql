-- Old keys that their maker alone has, and with which nothing was written, are of no use
-- to anybody: thousands of them kept every phone and the server busy.
create index messages_by_key on public.messages (conversation_id, key_epoch);
create index attachments_by_key on public.attachments (conversation_id, key_epoch);
drop index public.attachments_by_conversation;

create or replace function public.list_missing_keys(
  calling_device uuid, target_conversation uuid default null,
  changed_since timestamptz default null
) returns table (
  device_id uuid, user_id uuid, platform text, identity_signing_public_key text,
  identity_kx_public_key text, identity_kx_signature text,
  conversation_id uuid, missing_epochs bigint[]
)
language sql stable security definer set search_path = '' as $$
  with candidates as materialized (
    select c.id as chat, d.id as device
    from public.conversation_members mine
    join public.conversations c on c.id = mine.conversation_id
    join public.conversation_members m on m.conversation_id = c.id
    join public.devices d on d.user_id = m.user_id
    where mine.user_id = private.caller() and c.encryption_version > 0
      and d.id <> calling_device and d.revoked_at is null
      and d.identity_kx_public_key is not null
      and case when target_conversation is not null then c.id = target_conversation
        else changed_since is null
          -- Its row may have come into sight a little later.
          or greatest(d.keys_changed_at, m.joined_at) > changed_since - interval '1 minute'
          or not exists (
            select from public.conversation_session_keys k
            where k.conversation_id = c.id and k.key_epoch = c.current_epoch
              and k.device_id = d.id
          )
        end
  ), wanted as materialized (
    select c.id as chat, array_agg(e.key_epoch) as epochs
    from public.conversations c join private.key_epochs e on e.conversation_id = c.id
    where c.id in (select chat from candidates) and (
      e.key_epoch = c.current_epoch
      or exists (
        select from public.messages m
        where m.conversation_id = c.id and m.key_epoch = e.key_epoch
      )
      or exists (
        select from public.attachments a
        where a.conversation_id = c.id and a.key_epoch = e.key_epoch
      )
      or exists (
        select from public.conversation_session_keys k
        join public.devices receiver on receiver.id = k.device_id
        left join private.device_keys giver on giver.device_id = k.created_by_device_id
        where k.conversation_id = c.id and k.key_epoch = e.key_epoch
          and receiver.user_id is distinct from giver.user_id
      )
    )
    group by c.id
  ), gaps as (
    select chat, device, array(
      select epoch from unnest(wanted.epochs) epoch
      where not exists (
          select from public.conversation_session_keys k
          where k.conversation_id = chat and k.key_epoch = epoch
            and k.device_id = device
        )
        and not exists (
          select from private.refused_keys r
          where r.conversation_id = chat and r.key_epoch = epoch
            and r.device_id = device and r.giver = auth.uid() and r.until > now()
        )
      order by epoch
    ) as epochs
    from candidates left join wanted using (chat)
  )
  -- A device that lacks nothing is named once, not for each chat.
  select distinct on (d.id, case when epochs <> '{}' then chat end)
    d.id, d.user_id, d.platform, d.identity_signing_public_key,
    d.identity_kx_public_key, d.identity_kx_signature, chat, epochs
  from gaps join public.devices d on d.id = device
  where epochs <> '{}' or target_conversation is null
$$;
