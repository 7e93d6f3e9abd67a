import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { useTranslation } from '../i18n';
import { useFileProgress } from '../store/fileProgress';
import { spacing } from '../theme/tokens';

/** What a person reads in place of a picture. */
export function PageNote({
  title,
  text,
  children,
}: {
  title?: string;
  text: string;
  /** What helps. */
  children?: ReactNode;
}) {
  return (
    <View style={[styles.middle, Boolean(children) && styles.pressable]}>
      {title !== undefined && (
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
      )}
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  );
}

export function GoneNote({ isAskedFor }: { isAskedFor: boolean }) {
  const { t } = useTranslation();
  return (
    <PageNote
      title={t('conversation', 'mediaUnavailable')}
      text={
        isAskedFor
          ? t('bubble', 'askedFor')
          : t('conversation', 'mediaUnavailableHelp')
      }
    />
  );
}

/** Turns until a file is here, and says how much of it is. */
export function PageProgress({ id }: { id: string }) {
  const part = useFileProgress(({ byId }) => byId[id]);
  return (
    <View role="progressbar" style={styles.middle}>
      <ActivityIndicator size="large" color="#FFFFFF" />
      {part !== undefined && (
        <Text style={styles.text}>{Math.round(part * 100)}%</Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    padding: spacing.xl,
    pointerEvents: 'none',
  },
  pressable: { pointerEvents: 'box-none' },
  title: {
    color: '#FFFFFF',
    fontSize: 18,
    fontWeight: '700',
    textAlign: 'center',
  },
  text: {
    maxWidth: 320,
    color: 'rgba(255,255,255,0.8)',
    fontSize: 14,
    lineHeight: 20,
    textAlign: 'center',
  },
});
