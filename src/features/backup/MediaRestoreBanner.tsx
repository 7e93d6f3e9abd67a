import type { StyleProp, ViewStyle } from 'react-native';

import { LiveRegion } from '../../components/LiveRegion';
import { Banner } from '../../components/OfflineBanner';
import { useTranslation } from '../../i18n';
import { useTheme } from '../../theme/ThemeProvider';
import { useMediaRestoreStore } from './mediaRestoreStore';

/** Says that the files of a restored backup are still to come, or why they don't. */
export function MediaRestoreBanner({
  style,
}: {
  style?: StyleProp<ViewStyle>;
}) {
  const { brand: color, danger } = useTheme();
  const { t } = useTranslation();
  const { running, done, total, waitingForWifi, hasNoRoom } =
    useMediaRestoreStore();
  return (
    // A reader would speak of nothing else but each single file.
    <LiveRegion aria-live={running && done > 0 ? 'off' : 'polite'}>
      {running ? (
        <Banner
          icon="cloud-download-outline"
          text={t('backup', 'mediaRestoring', { done, total })}
          color={color}
          style={style}
        />
      ) : hasNoRoom ? (
        <Banner
          icon="alert-circle-outline"
          text={t('backup', 'noRoom')}
          color={danger}
          style={style}
        />
      ) : (
        waitingForWifi && (
          <Banner
            icon="wifi-outline"
            text={t('backup', 'mediaWaitingWifi')}
            color={color}
            style={style}
          />
        )
      )}
    </LiveRegion>
  );
}
