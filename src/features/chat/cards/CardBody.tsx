import type { ReactNode, Ref } from 'react';
import { StyleSheet, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import type { IconName } from '../../../theme/iconName';
import { spacing } from '../../../theme/tokens';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { shownPreview } from '../text/shownText';
import { CardText } from './CardText';

type Props = {
  ref?: Ref<View>;
  icon: IconName;
  title: string;
  /** Stands at the end of the title's line. */
  aside?: ReactNode;
  /** What else there is to read before there is something to do. */
  details?: ReactNode;
  colors: BubbleColors;
  children: ReactNode;
};

/** What people do together in a chat, under its name. */
export const CardBody = ({
  ref,
  icon,
  title,
  aside,
  details,
  colors,
  children,
}: Props) => (
  <View ref={ref} collapsable={false} style={styles.card}>
    {/* Read at one stop: the message around it says no more than its own label. */}
    <View accessible style={styles.texts}>
      <View style={styles.head}>
        <View style={[styles.sign, { backgroundColor: colors.inset }]}>
          <Icon name={icon} size={17} color={colors.accent} />
        </View>
        <CardText style={[styles.title, { color: colors.text }]}>
          {shownPreview(title)}
        </CardText>
        <View style={styles.aside}>{aside}</View>
      </View>
      {details}
    </View>
    {children}
  </View>
);

const styles = StyleSheet.create({
  // The same whatever it comes to hold, so that no line breaks anew.
  card: { width: 250, maxWidth: '100%', gap: spacing.sm, paddingTop: 2 },
  texts: { gap: spacing.sm },
  head: { flexDirection: 'row', gap: spacing.sm },
  sign: {
    width: 30,
    height: 30,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
  },
  title: {
    flexShrink: 1,
    // Browsers break words of any length then, as phones do.
    minWidth: 0,
    paddingVertical: 4,
    fontSize: 16,
    lineHeight: 22,
    fontWeight: '700',
  },
  aside: { marginStart: 'auto', paddingVertical: 4 },
});
