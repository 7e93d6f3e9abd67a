import { t } from '../../i18n';
import { answerOf } from '../../services/serverAnswer';
import { requireUserId } from '../../services/signedInUser';
import { supabase } from '../../services/supabase';
import { nullable, rowShape, text } from '../../utils/rowShape';

export type BusinessProfile = {
  category: string;
  description: string;
  address: string;
  website: string;
  welcomeMessage: string;
  awayMessage: string;
  verifiedAt: string | null;
};
const profileRow = rowShape('business profile', {
  category: text,
  description: nullable(text),
  address: nullable(text),
  website: nullable(text),
  welcome_message: nullable(text),
  away_message: nullable(text),
  verified_at: nullable(text),
});

/** Null when the user has none. */
export async function getMyBusinessProfile(): Promise<BusinessProfile | null> {
  const stored: unknown = answerOf(
    await supabase
      .from('business_profiles')
      .select(
        'category, description, address, website, welcome_message, away_message, verified_at',
      )
      .eq('user_id', requireUserId())
      .maybeSingle(),
  );
  if (stored === null) return null;
  const row = profileRow.read(stored);
  // Taken for none, it would be written over.
  if (row === null) throw new Error('Unusable business profile');
  return {
    category: row.category,
    description: row.description ?? '',
    address: row.address ?? '',
    website: row.website ?? '',
    welcomeMessage: row.welcome_message ?? '',
    awayMessage: row.away_message ?? '',
    verifiedAt: row.verified_at,
  };
}

/** Its errors are to be shown. */
export async function saveMyBusinessProfile(
  profile: Omit<BusinessProfile, 'verifiedAt'>,
): Promise<void> {
  const category = profile.category.trim();
  if (category === '') throw new Error(t('business', 'noCategory'));
  const optional = (value: string) => value.trim() || null;
  answerOf(
    await supabase.from('business_profiles').upsert({
      user_id: requireUserId(),
      category,
      description: optional(profile.description),
      address: optional(profile.address),
      website: optional(profile.website),
      welcome_message: optional(profile.welcomeMessage),
      away_message: optional(profile.awayMessage),
      updated_at: new Date().toISOString(),
    }),
  );
}
