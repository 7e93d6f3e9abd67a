import type { Database } from '../backend/database';
import { sql, Sql } from '../backend/sql';

/** Of somebody in ten chats with friends and four groups. */
export const CITIZEN_NUMBER = '+97000000007';

/** Everybody and every chat has a number; their ids follow from it. */
const person = (number: string) => new Sql(`md5('person ' || ${number})::uuid`);
const device = (number: string) => new Sql(`md5('device ' || ${number})::uuid`);
const chat = (number: string) => new Sql(`md5('chat ' || ${number})::uuid`);

/** Nobody is told, and nothing is checked. */
const filler = (database: Database) => (statement: Sql) =>
  database.run(sql`set local session_replication_role = replica; ${statement}`);

/**
 * 100,000 people with 1,000,000 messages and 2,200,000 receipts, as they are there after
 * a year. 15,000 of the chats have two people, 5,000 have 20 or 21.
 */
export async function fillCity(database: Database): Promise<void> {
  const fill = filler(database);
  await fill(sql`
    insert into auth.users (instance_id, id, aud, role, phone, phone_confirmed_at,
      encrypted_password, raw_app_meta_data, raw_user_meta_data, created_at, updated_at)
    select '00000000-0000-0000-0000-000000000000', ${person('n')}, 'authenticated',
      'authenticated', (97000000000 + n)::text, now(), '', '{}', '{}', now(), now()
    from generate_series(0, 99999) n;
    insert into private.profiles (id, username, display_name, needs_setup)
    select ${person('n')}, 'person.' || n,
      initcap(substr(md5(n::text), 1, 6) || ' ' || substr(md5(n::text), 7, 8)), false
    from generate_series(0, 99999) n;
    insert into auth.sessions (id, user_id, created_at, updated_at, aal)
    select md5('session ' || n)::uuid, ${person('n')}, now() - interval '1 year', now(), 'aal1'
    from generate_series(0, 99999) n;
    insert into private.user_activity
    select ${person('n')}, now() - n * interval '1 minute' from generate_series(0, 99999) n`);
  await fill(sql`
    insert into public.devices (id, user_id, platform, auth_session_id, keys_changed_at,
      identity_signing_public_key, identity_kx_public_key, identity_kx_signature)
    select ${device('n')}, ${person('n')}, 'android', md5('session ' || n)::uuid,
      now() - interval '1 year', md5('a' || n), md5('b' || n), md5('c' || n)
    from generate_series(0, 99999) n;
    insert into private.device_keys
    select id, user_id, platform, identity_signing_public_key, identity_kx_public_key,
      identity_kx_signature from public.devices;
    insert into public.device_push_tokens (user_id, token, platform, session_id)
    select user_id, 'token ' || id, 'android', auth_session_id::uuid from public.devices;
    insert into public.contacts (owner_user_id, contact_user_id)
    select ${person('n')}, ${person('(n + step * 50000 / 7) % 100000')}
    from generate_series(0, 99999) n, generate_series(1, 5) step`);
  await fill(sql`
    create table public.places (chat integer, person integer);
    insert into places
    select n, person from generate_series(0, 14999) n, unnest(array[n / 10, 50000 + n]) person
    union
    select 15000 + n, person from generate_series(0, 4999) n, lateral (
      select n % 1250 as person union select n + 5000 * step from generate_series(0, 19) step
    ) people;
    insert into public.conversations (id, kind, title, created_by, encryption_version,
      current_epoch, created_at, updated_at)
    select ${chat('n')}, case when n < 15000 then 'direct' else 'group' end,
      case when n >= 15000 then 'Group ' || n end, ${person('n')}, 1, 1,
      now() - interval '1 year', now() - n * interval '1 minute'
    from generate_series(0, 19999) n;
    insert into public.conversation_members (conversation_id, user_id, joined_at)
    select ${chat('chat')}, ${person('person')}, now() - interval '1 year' from places;
    insert into private.direct_chats
    select least(a.user_id, b.user_id), greatest(a.user_id, b.user_id), c.id
    from public.conversations c
    join public.conversation_members a on a.conversation_id = c.id
    join public.conversation_members b on b.conversation_id = c.id and b.user_id > a.user_id
    where c.kind = 'direct';
    insert into private.key_epochs (conversation_id, key_epoch)
    select id, 1 from public.conversations;
    insert into public.conversation_session_keys
      (conversation_id, key_epoch, device_id, wrapped_key, signature, created_by_device_id)
    select ${chat('chat')}, 1, ${device('person')}, repeat('k', 108), repeat('s', 86),
      ${device('person')} from places`);
  await fill(sql`
    insert into public.messages (id, client_message_id, conversation_id, sender_id,
      ciphertext, encryption_version, key_epoch, created_at)
    select md5(chat || ' message ' || turn)::uuid, gen_random_uuid(), ${chat('chat')},
      ${person('person')}, repeat('x', 120), 1, 1,
      now() - interval '2 hours' - turn * interval '1 week' - chat * interval '1 second'
    from (
      select chat, person, row_number() over (partition by chat order by person) as place,
        count(*) over (partition by chat) as people
      from places
    ) members, generate_series(0, 49) turn
    where turn % people = place - 1`);
  await fill(sql`
    insert into public.attachments (message_id, conversation_id, storage_bucket,
      storage_path, mime_type, byte_size, key_epoch, encryption_version,
      storage_deleted_at, created_at)
    select id, conversation_id, 'documents', sender_id || '/' || id, 'application/pdf',
      100000, 1, 1, now(), created_at
    from public.messages where id < '1a000000-0000-0000-0000-000000000000';
    update public.messages set message_type = 'document'
    where id in (select message_id from public.attachments);
    insert into public.message_reactions
    select id, sender_id, conversation_id, '👍', created_at
    from public.messages where id > 'e6000000-0000-0000-0000-000000000000'`);
  await fill(sql`
    insert into public.message_receipts
    select md5(chat || ' message ' || turn)::uuid, ${person('person')}, ${chat('chat')},
      now() - turn * interval '1 week', now() - turn * interval '1 week'
    from (
      select chat, person, row_number() over (partition by chat order by person) as place,
        count(*) over (partition by chat) as people
      from places
    ) members, generate_series(0, 49) turn
    where place <= 6 and turn % people <> place - 1;
    drop table places`);
  await database.vacuum();
}

/**
 * What others have in the storage: 210,000 copies in backups, and 90,000 files of the
 * last weeks that not everybody in their chat has fetched.
 */
export async function storeFilesOfOthers(database: Database): Promise<void> {
  const fill = filler(database);
  await fill(sql`
    insert into public.attachments (message_id, conversation_id, storage_bucket,
      storage_path, mime_type, byte_size, key_epoch, encryption_version, created_at)
    select id, conversation_id, 'chat-media',
      concat_ws('/', sender_id, conversation_id, client_message_id), 'image/jpeg',
      100000, 1, 1, created_at
    from public.messages
    where created_at > now() - interval '29 days' and message_type = 'text';
    insert into private.attachment_copies (attachment_id, user_id, reported_at)
    select id, split_part(storage_path, '/', 1)::uuid, created_at
    from public.attachments where storage_deleted_at is null`);
  await fill(sql`
    insert into storage.objects (bucket_id, name, version, metadata)
    select bucket, name, gen_random_uuid(), '{"size": 100000}' from (
      select storage_bucket as bucket, storage_path as name
      from public.attachments where storage_deleted_at is null
      union all
      select 'encrypted-backups',
        concat_ws('/', ${person('n % 2100 + 1000')}, 'media', gen_random_uuid())
      from generate_series(1, 210000) n
    ) files`);
  await database.vacuum();
}
