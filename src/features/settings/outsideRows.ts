import type { NavigationRowProps } from '../../components/NavigationRow';
import {
  INSTAGRAM_HANDLE,
  openOvuLink,
  OVU_FACEBOOK,
  OVU_INSTAGRAM,
} from '../../services/links';
import { leftToRight } from '../../utils/leftToRight';

/** Leads out of the application. None where it would lead nowhere. */
export const linkTo = (
  address: string | null,
  row: Omit<NavigationRowProps, 'role' | 'onPress'>,
): NavigationRowProps[] =>
  address
    ? [{ ...row, role: 'link', onPress: () => openOvuLink(address) }]
    : [];

/** To the product's pages on social networks, by these labels. */
export const socialRows = (labels: {
  instagram: string;
  facebook: string;
}): NavigationRowProps[] => [
  ...linkTo(OVU_INSTAGRAM, {
    label: labels.instagram,
    description: leftToRight(INSTAGRAM_HANDLE),
    icon: 'logo-instagram',
    color: '#C13584',
  }),
  ...linkTo(OVU_FACEBOOK, {
    label: labels.facebook,
    description: 'Wendral',
    icon: 'logo-facebook',
    color: '#1877F2',
  }),
];
