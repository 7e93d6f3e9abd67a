import type { NavigationRowProps } from '../../components/NavigationRow';
import { useTranslation } from '../../i18n';
import { shareInvite } from '../../services/invite';
import { OVU_PLAY_STORE, OVU_PRIVACY, OVU_TERMS } from '../../services/links';
import { linkTo, socialRows } from './outsideRows';

type Section = { title: string; rows: NavigationRowProps[] };

/** What leads out of the application, in sections that have something to show. */
export function useAboutLinks(): Section[] {
  const { t } = useTranslation();
  const sections: Section[] = [
    {
      title: t('aboutScreen', 'followUs'),
      rows: socialRows({
        instagram: t('aboutScreen', 'instagram'),
        facebook: t('aboutScreen', 'facebook'),
      }),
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
