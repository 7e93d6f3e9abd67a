import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { Button } from '../../../components/Button';
import { useTranslation } from '../../../i18n';
import { spacing } from '../../../theme/tokens';

type Props = { above: ReactNode; isBusy: boolean; onDone: () => void };

/** The lower end of the editor where nothing is said with the photo. */
export function DoneBar({ above, isBusy, onDone }: Props) {
  const { t } = useTranslation();
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={[styles.bar, { paddingBottom: bottom + spacing.lg }]}>
      {above}
      <Button
        label={t('common', 'done')}
        isLoading={isBusy}
        onPress={onDone}
        style={styles.done}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    bottom: 0,
    start: 0,
    end: 0,
    gap: spacing.sm,
    pointerEvents: 'box-none',
  },
  done: { alignSelf: 'flex-end', marginHorizontal: spacing.lg },
});
