import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { IconButton } from '../../../components/IconButton';
import { useTranslation } from '../../../i18n';
import { spacing } from '../../../theme/tokens';

type Props = { isHidden: boolean; onClose: () => void };

export function ViewerHeader({ isHidden, onClose }: Props) {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  if (isHidden) return null;
  return (
    <View style={[styles.header, { top: insets.top + spacing.sm }]}>
      <IconButton
        variant="glass"
        testID="media-viewer-close"
        icon="close"
        label={t('callSheet', 'close')}
        onPress={onClose}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  header: { position: 'absolute', end: spacing.lg, flexDirection: 'row' },
});
