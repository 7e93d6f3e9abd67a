import {
  StyleSheet,
  Text,
  View,
  type StyleProp,
  type ViewStyle,
} from 'react-native';

import { useTranslation } from '../i18n';
import { signalOf, useNetworkStore } from '../store/networkStore';
import type { IconName } from '../theme/iconName';
import { useTheme } from '../theme/ThemeProvider';
import { spacing, typography } from '../theme/tokens';
import { Icon } from './Icon';
import { LiveRegion } from './LiveRegion';

type Props = {
  icon: IconName;
  text: string;
  color: string;
  style?: StyleProp<ViewStyle>;
};

/** One line across the screen about what goes on around it. */
export function Banner(props: Props) {
  const theme = useTheme();
  return (
    <View style={[styles.bar, { backgroundColor: props.color }, props.style]}>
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
export function OfflineBanner({ style }: Pick<Props, 'style'>) {
  const theme = useTheme();
  const { t } = useTranslation();
  const signal = useNetworkStore(signalOf);
  return (
    <LiveRegion>
      {signal === 'none' ? (
        <Banner
          icon="cloud-offline-outline"
          text={t('misc', 'noSignal')}
          color={theme.danger}
          style={style}
        />
      ) : (
        signal === 'satellite' && (
          <Banner
            icon="planet-outline"
            text={t('misc', 'satellite')}
            color={theme.brand}
            style={style}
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
