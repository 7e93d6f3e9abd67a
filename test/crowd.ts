import type { Database } from '../backend/database';
import { sql } from '../backend/sql';
import { kxBindingMessage } from '../src/crypto/keyBinding';
import type { Sodium } from '../src/platform/sodium.types';
import type { EncryptedPhone } from './encryptedPhone';

/** A phone that is only there to get keys. */
export function newDevice(sodium: Sodium) {
  const device = crypto.randomUUID();
  const signing = sodium.signKeyPair();
  const kxKey = sodium.toBase64(sodium.boxKeyPair().publicKey);
  const signature = sodium.signDetached(
    kxBindingMessage(device, kxKey),
    signing.privateKey,
  );
  return {
    device,
    signing_key: sodium.toBase64(signing.publicKey),
    kx_key: kxKey,
    kx_signature: sodium.toBase64(signature),
  };
}

/** People whose phones nobody has to see. Returns their ids. */
export async function makeCrowd(
  database: Database,
  { sodium }: EncryptedPhone,
  count: number,
): Promise<string[]> {
  const people = Array.from({ length: count }, () => ({
    person: crypto.randomUUID(),
    ...newDevice(sodium),
  }));
  await database.run(sql`
    create temp table crowd as select * from jsonb_to_recordset(${people}) p (
      person uuid, device uuid, signing_key text, kx_key text, kx_signature text);
    insert into auth.users (id, aud, role)
    select person, 'authenticated', 'authenticated' from crowd;
    insert into public.devices (id, user_id, platform, identity_signing_public_key,
      identity_kx_public_key, identity_kx_signature, keys_changed_at)
    select device, person, 'android', signing_key, kx_key, kx_signature, now() from crowd;
    drop table crowd`);
  return people.map(({ person }) => person);
}

/** A group of the phone's owner and these people, not encrypted yet. */
export async function gather(
  database: Database,
  owner: EncryptedPhone,
  others: string[],
): Promise<string> {
  const members = [owner.userId, ...others];
  const [group] = await database.run<{ id: string }>(sql`
    insert into public.conversations (kind, title, created_by)
    values ('group', 'Harbour', ${owner.userId}) returning id`);
  if (!group) throw new Error('No group');
  await database.run(sql`
    insert into public.conversation_members (conversation_id, user_id, role)
    select ${group.id}, member::uuid,
      case member when ${owner.userId} then 'owner' else 'member' end
    from jsonb_array_elements_text(${members}) member`);
  return group.id;
}
