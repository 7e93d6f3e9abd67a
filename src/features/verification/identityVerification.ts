import { t } from '../../i18n';
import { discardPicked } from '../../media/mediaFolder';
import { imageEditor } from '../../platform/imageEditor';
import { answerOf } from '../../services/serverAnswer';
import { requireUserId } from '../../services/signedInUser';
import { storePhoto } from '../../services/storedObjects';
import { supabase } from '../../services/supabase';
import { nullable, oneOf, rowShape, text } from '../../utils/rowShape';

/** In the order in which they are offered. The dashboard is in English. */
export const DOCUMENT_LABELS = {
  id_card: 'National ID card',
  passport: 'Passport',
  driving_licence: 'Driving licence',
} as const;
export type DocumentType = keyof typeof DOCUMENT_LABELS;

/** The newest request of whoever is signed in. */
export type MyVerification = {
  status: string;
  /** In English, as an administrator chose it. */
  rejectReason: string | null;
  createdAt: string;
};

/** A request that waits for an administrator. The links are good for ten minutes. */
export type PendingVerification = {
  id: string;
  userId: string;
  displayName: string;
  username: string;
  phone: string;
  documentType: DocumentType;
  documentUrl: string | null;
  selfieUrl: string | null;
  createdAt: string;
};

export type AdminStats = {
  users_total: number;
  users_today: number;
  users_week: number;
  users_month: number;
  active_today: number;
  active_week: number;
  verified: number;
  messages_today: number;
  signups_by_day: { day: string; count: number }[];
};

const BUCKET = 'identity-docs';
const WIDTH = 1600;
const QUALITY = 0.85;
const LINK_SECONDS = 600;

const ownRequest = rowShape('identity request', {
  status: text,
  reject_reason: nullable(text),
  created_at: text,
});

const waitingRequest = rowShape('waiting identity request', {
  id: text,
  user_id: text,
  // As it is on the server, which compares it when the request is accepted.
  display_name: nullable(text),
  username: nullable(text),
  phone: nullable(text),
  document_type: oneOf('id_card', 'passport', 'driving_licence'),
  document_path: text,
  selfie_path: nullable(text),
  created_at: text,
});

/** Null when there never was one; fails when nobody could tell. */
export async function getMyVerification(): Promise<MyVerification | null> {
  const answer = await supabase
    .from('identity_verifications')
    .select('status, reject_reason, created_at')
    .order('created_at', { ascending: false })
    .limit(1)
    .maybeSingle();
  const row = ownRequest.read(answerOf(answer));
  return (
    row && {
      status: row.status,
      rejectReason: row.reject_reason,
      createdAt: row.created_at,
    }
  );
}

/** The photos are the caller's to take away: a failed request may be sent again. */
export async function submitVerification(
  documentType: DocumentType,
  documentUri: string,
  selfieUri: string | null = null,
): Promise<void> {
  const userId = requireUserId();
  const document = await uploadPhoto(userId, documentUri, 'document');
  const selfie = selfieUri && (await uploadPhoto(userId, selfieUri, 'selfie'));
  const answer = await supabase.rpc('submit_identity_verification', {
    doc_type: documentType,
    doc_path: document,
    selfie,
  });
  // The answer may have been lost on its way, now or at an earlier try.
  if (answer.error && (await isWaiting())) return;
  answerOf(answer);
}

const isWaiting = () =>
  getMyVerification().then(
    (request) => request?.status === 'pending',
    () => false,
  );

async function uploadPhoto(
  userId: string,
  uri: string,
  kind: 'document' | 'selfie',
): Promise<string> {
  const resized = await imageEditor
    .saveJpegAsync(uri, { resize: { width: WIDTH }, quality: QUALITY })
    .catch((cause: unknown) => {
      throw new Error(t('updates', 'unreadable'), { cause });
    });
  try {
    const path = `${userId}/${kind}-${Date.now()}.jpg`;
    await storePhoto({ bucket: BUCKET, path }, resized.uri);
    return path;
  } finally {
    await discardPicked(resized.uri);
  }
}

/** Whether the signed-in person runs this deployment. Who can't be told, doesn't. */
export async function isAppAdmin(): Promise<boolean> {
  const { data, error } = await supabase.rpc('is_app_admin');
  return error === null && data === true;
}

export async function getAdminStats(): Promise<AdminStats> {
  return answerOf(await supabase.rpc('admin_stats')) as AdminStats;
}

export async function listPendingVerifications(): Promise<
  PendingVerification[]
> {
  const answer = await supabase.rpc('admin_list_verifications', {
    wanted_status: 'pending',
  });
  const rows = waitingRequest.readAll(answerOf(answer));
  const links = await signPhotos(
    rows.flatMap(({ document_path, selfie_path }) =>
      selfie_path ? [document_path, selfie_path] : [document_path],
    ),
  );
  return rows.map((row) => ({
    id: row.id,
    userId: row.user_id,
    displayName: row.display_name ?? '',
    username: row.username ?? '',
    phone: row.phone ?? '',
    documentType: row.document_type,
    documentUrl: links.get(row.document_path) ?? null,
    selfieUrl: (row.selfie_path && links.get(row.selfie_path)) || null,
    createdAt: row.created_at,
  }));
}

/** Without a link a request still shows who asks. */
async function signPhotos(paths: string[]): Promise<Map<string, string>> {
  if (paths.length === 0) return new Map();
  const { data } = await supabase.storage
    .from(BUCKET)
    .createSignedUrls(paths, LINK_SECONDS);
  return new Map(
    (data ?? []).flatMap(({ path, signedUrl }) =>
      path && signedUrl ? [[path, signedUrl]] : [],
    ),
  );
}

/**
 * Takes the request as it was listed: the badge stands for the name that the
 * administrator saw, and accepting it fails when the person has another one by now.
 */
export async function reviewVerification(
  request: PendingVerification,
  approve: boolean,
  reason?: string,
): Promise<void> {
  const answer = await supabase.rpc('review_identity_verification', {
    request_id: request.id,
    approve,
    reason: reason ?? null,
    seen_name: request.displayName,
  });
  answerOf(answer);
}
