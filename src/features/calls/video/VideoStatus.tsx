import { StyleSheet, Text, type StyleProp, type TextStyle } from 'react-native';

import { useCallStore } from '../../../calls/callStore';
import { useTranslation } from '../../../i18n';
import { useCallCaption } from '../kit/useCallCaption';
import { callEndedLabel } from '../kit/useCallScreenExit';

type Props = {
  /** Of the call that has ended. */
  endedDurationMs: number | null;
  /** Instead of the time, until there is something to see. */
  waitsForPicture?: boolean;
  style?: StyleProp<TextStyle>;
};

/** Redraws itself every second, and nothing else with it. */
export function VideoStatus({
  endedDurationMs,
  waitsForPicture = false,
  style,
}: Props) {
  const { t } = useTranslation();
  const status = useCallStore((call) => call.status);
  const caption = useCallCaption({ tellsRinging: true });

  function text() {
    if (status === 'idle') return callEndedLabel(endedDurationMs);
    if (status === 'active' && waitsForPicture)
      return t('call', 'connectingVideo');
    return caption;
  }
  return (
    <Text numberOfLines={1} style={[styles.text, style]}>
      {text()}
    </Text>
  );
}

const styles = StyleSheet.create({
  text: { fontVariant: ['tabular-nums'], textAlign: 'center' },
});
