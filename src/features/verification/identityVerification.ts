import { supabase } from '../../services/supabase';

/** In the order in which they are offered. The dashboard is in English. */
export const DOCUMENT_LABELS = {
  id_card: 'National ID card',
  passport: 'Passport',
  driving_licence: 'Driving licence',
} as const;
export type DocumentType = keyof typeof DOCUMENT_LABELS;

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

/** Whether the signed-in person runs this deployment. Who can't be told, doesn't. */
export async function isAppAdmin(): Promise<boolean> {
  const { data, error } = await supabase.rpc('is_app_admin');
  return error === null && data === true;
}
