import type { ComponentProps } from 'react';

import type { NavigationRow } from '../../components/NavigationRow';
import { useTranslation } from '../../i18n';
import { shareInvite } from '../../services/invite';
import {
  INSTAGRAM_HANDLE,
  openOvuLink,
  OVU_FACEBOOK,
  OVU_INSTAGRAM,
  OVU_PLAY_STORE,
  OVU_PRIVACY,
  OVU_TERMS,
} from '../../services/links';
import { leftToRight } from '../../utils/leftToRight';

type Row = ComponentProps<typeof NavigationRow>;
type Section = { title: string; rows: Row[] };

/** None where it would lead nowhere. */
const linkTo = (
  address: string | null,
  row: Omit<Row, 'role' | 'onPress'>,
): Row[] =>
  address
    ? [{ ...row, role: 'link', onPress: () => openOvuLink(address) }]
    : [];

/** What leads out of the application, in sections that have something to show. */
export function useAboutLinks(): Section[] {
  const { t } = useTranslation();
  const sections: Section[] = [
    {
      title: t('aboutScreen', 'followUs'),
      rows: [
        ...linkTo(OVU_INSTAGRAM, {
          label: t('aboutScreen', 'instagram'),
          description: leftToRight(INSTAGRAM_HANDLE),
          icon: 'logo-instagram',
          color: '#C13584',
        }),
        ...linkTo(OVU_FACEBOOK, {
          label: t('aboutScreen', 'facebook'),
          description: 'Wendral',
          icon: 'logo-facebook',
          color: '#1877F2',
        }),
      ],
    },
    {
      title: t('aboutScreen', 'support'),
      rows: [
        ...linkTo(OVU_PLAY_STORE, {
          label: t('aboutScreen', 'rate'),
          icon: 'star',
          color: '#E0A100',
        }),
        {
          label: t('aboutScreen', 'share'),
          icon: 'share-social',
          onPress: () => void shareInvite(),
        },
      ],
    },
    {
      title: t('aboutScreen', 'legal'),
      rows: [
        ...linkTo(OVU_TERMS, {
          label: t('aboutScreen', 'terms'),
          icon: 'document-text-outline',
        }),
        ...linkTo(OVU_PRIVACY, {
          label: t('aboutScreen', 'privacyPolicy'),
          icon: 'shield-checkmark-outline',
        }),
      ],
    },
  ];
  return sections.filter(({ rows }) => rows.length > 0);
}
