import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { Overlay } from '../../../components/Overlay';
import { Pressable } from '../../../components/Pressable';
import { QRCodeView } from '../../../components/QRCodeView';
import { t } from '../../../i18n';
import { palette, radius, shadows, spacing } from '../../../theme/tokens';
import { shownPreview } from '../text/shownText';

type Props = {
  /** Null while it is closed. */
  ticket: string | null;
  title: string;
  start: string;
  onClose: () => void;
};

/** What the organiser scans at the door. A tap anywhere puts it away. */
export function EventTicket({ ticket, title, start, onClose }: Props) {
  // Stays to be seen while it fades away.
  const [shown, setShown] = useState(ticket);
  if (ticket !== null && ticket !== shown) setShown(ticket);
  return (
    <Overlay
      visible={ticket !== null}
      label={title}
      onDismiss={onClose}
      from="middle"
    >
      <Pressable
        role="none"
        accessible={false}
        onPress={onClose}
        style={styles.ticket}
      >
        <Text role="heading" numberOfLines={3} style={styles.title}>
          {shownPreview(title)}
        </Text>
        {start !== '' && <Text style={styles.start}>{start}</Text>}
        <View style={styles.code}>
          {shown !== null && (
            <QRCodeView value={shown} size={220} withLogo={false} />
          )}
        </View>
        <Text style={styles.hint}>{t('bubble', 'showTicket')}</Text>
      </Pressable>
    </Overlay>
  );
}

// Paper in both themes: cameras want dark on light.
const styles = StyleSheet.create({
  ticket: {
    width: '100%',
    maxWidth: 300,
    alignItems: 'center',
    padding: spacing.xl,
    borderRadius: radius.lg,
    backgroundColor: palette.neutral0,
    cursor: 'auto',
    ...shadows.large,
  },
  title: {
    color: palette.neutral900,
    fontSize: 19,
    lineHeight: 25,
    fontWeight: '800',
    textAlign: 'center',
  },
  start: {
    marginTop: spacing.xs,
    color: palette.neutral500,
    fontSize: 14,
    lineHeight: 20,
    fontWeight: '600',
  },
  code: { marginVertical: spacing.lg },
  hint: {
    color: palette.neutral500,
    fontSize: 13,
    lineHeight: 18,
    textAlign: 'center',
  },
});
