import { useEffect, useState } from 'react';
import { View } from 'react-native';

import { t } from '../i18n';
import { fetchVerified, peekVerified } from '../services/verifiedPeople';
import { useTheme } from '../theme/ThemeProvider';
import { Icon } from './Icon';

export function useIsVerified(userId: string | null | undefined): boolean {
  const [answer, setAnswer] = useState<{ userId: string; verified: boolean }>();
  useEffect(() => {
    if (!userId) return;
    let current = true;
    void fetchVerified(userId).then((verified) => {
      if (current && verified !== null) setAnswer({ userId, verified });
    });
    return () => {
      current = false;
    };
  }, [userId]);
  if (!userId) return false;
  return answer?.userId === userId ? answer.verified : peekVerified(userId);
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
