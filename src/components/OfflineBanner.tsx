import { StyleSheet, Text, View } from 'react-native';

import { useTranslation } from '../i18n';
import { useNetworkStore } from '../store/networkStore';
import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Icon } from './Icon';
import { LiveRegion } from './LiveRegion';

/** One line across the screen about what goes on around it. */
export function Banner(props: { icon: IconName; text: string; color: string }) {
  const theme = useTheme();
  return (
    <View style={[styles.bar, { backgroundColor: props.color }]}>
      <Icon name={props.icon} size={15} color={theme.textInverse} />
      <Text
        style={[
          styles.text,
          { color: theme.textInverse, fontSize: typography.sizeXs },
        ]}
      >
        {props.text}
      </Text>
    </View>
  );
}

/** Says why nothing goes out or comes in. */
export function OfflineBanner() {
  const theme = useTheme();
  const { t } = useTranslation();
  const { isConnected, isInternetReachable, onSatellite } = useNetworkStore();
  // Not known yet is not offline.
  const isOffline = isConnected === false || isInternetReachable === false;
  return (
    <LiveRegion>
      {isOffline ? (
        <Banner
          icon="cloud-offline-outline"
          text={t('misc', 'noSignal')}
          color={theme.danger}
        />
      ) : (
        onSatellite && (
          <Banner
            icon="planet-outline"
            text={t('misc', 'satellite')}
            color={theme.brand}
          />
        )
      )}
    </LiveRegion>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xs + 2,
    paddingVertical: 6,
    paddingHorizontal: spacing.md,
  },
  text: { flexShrink: 1, fontWeight: '700', textAlign: 'center' },
});
