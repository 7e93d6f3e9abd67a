import { useEffect } from 'react';
import { View } from 'react-native';

import { t } from '../i18n';
import { followBadge, useHasBadge } from '../services/verifiedPeople';
import { useTheme } from '../theme/ThemeProvider';
import { Icon } from './Icon';

export function useIsVerified(userId: string | null | undefined): boolean {
  useEffect(() => (userId ? followBadge(userId) : undefined), [userId]);
  return useHasBadge(userId);
}

type Props = {
  userId: string | null | undefined;
  size?: number;
  color?: string;
};

/** Stands after the name of a person whose identity was checked. */
export function VerifiedBadge({ userId, size = 16, color }: Props) {
  const theme = useTheme();
  if (!useIsVerified(userId)) return null;
  return (
    <View
      accessible
      role="img"
      aria-label={t('misc', 'verified')}
      style={{ marginStart: 4 }}
    >
      <Icon name="checkmark-circle" size={size} color={color ?? theme.brand} />
    </View>
  );
}
