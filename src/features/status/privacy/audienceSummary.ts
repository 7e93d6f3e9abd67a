import { t } from '../../../i18n';
import type { StatusAudience } from '../status';

/** The choice in a few words. */
export const audienceSummary: (
  audience: StatusAudience | null,
  members: string[],
) => string = () => t('statusPrivacy', 'everyone');
