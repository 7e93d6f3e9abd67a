import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { useLater } from '../../../components/useLater';
import type { Attachment } from '../../../database/records';
import { t } from '../../../i18n';
import { useFileProgress } from '../../../store/fileProgress';
import { useTheme } from '../../../theme/ThemeProvider';
import type { IconName } from '../../../theme/iconName';
import { radius } from '../../../theme/tokens';
import type { TileNote } from './tileNote';

/** What is over sooner isn't worth a word. */
const WORTH_SAYING_MS = 500;
const BYTES_PER_MB = 1_048_576;

type Props = {
  note: TileNote;
  kind: 'image' | 'video';
  attachment: Attachment | undefined;
  /** There is a picture behind it. */
  isOver: boolean;
  /** The tile has no room for a sentence. */
  isNarrow: boolean;
};

const ICONS: Partial<Record<TileNote, IconName>> = {
  waitsForTap: 'arrow-down',
  tapRetry: 'refresh',
  gone: 'cloud-offline-outline',
};

/** What the note reads, without how far a file has come. */
export function noteText({
  note,
  kind,
  attachment,
}: Pick<Props, 'note' | 'kind' | 'attachment'>): string {
  switch (note) {
    case 'sending':
      return t('bubble', 'sendingShort');
    case 'loading':
      return t('bubble', 'loading');
    case 'onItsWay':
      return t('bubble', kind === 'video' ? 'videoOnWay' : 'photoOnWay');
    case 'waitsForTap':
      return attachment?.byteSize
        ? `${(attachment.byteSize / BYTES_PER_MB).toFixed(1)} MB`
        : t('bubble', 'download');
    case 'tapRetry':
      return t('bubble', 'tapRetry');
    case 'unreadable':
      return t('bubble', 'photoUnreadable');
    case 'gone':
      return t('conversation', 'mediaUnavailable');
  }
}

/** Over a picture in its corner, or in the place of one, which says it to screen readers. */
export function TileLabel(props: Props) {
  const { note, kind, attachment, isOver, isNarrow } = props;
  const theme = useTheme();
  const part = useFileProgress(({ byId }) => byId[attachment?.id ?? '']);
  const isBusy = note === 'sending' || note === 'loading';
  const isWorthSaying = useLater(isBusy ? WORTH_SAYING_MS : 0);
  if (!isWorthSaying) return null;

  const icon =
    ICONS[note] ?? (kind === 'video' ? 'videocam-outline' : 'image-outline');
  const color = isOver ? '#FFFFFF' : theme.textSecondary;
  const isInCorner = isOver && note !== 'waitsForTap';
  const hasWords = isInCorner ? !isNarrow : !isBusy;
  return (
    <View aria-hidden style={isInCorner ? styles.corner : styles.centre}>
      <View style={isOver ? styles.pill : styles.plain}>
        {isBusy ? (
          <ActivityIndicator
            size={isOver ? 14 : 'small'}
            color={isOver ? color : theme.brand}
          />
        ) : (
          <Icon name={icon} size={isOver ? 15 : 26} color={color} />
        )}
        {hasWords && (
          <Text style={[styles.words, { color }]}>
            {isBusy && part ? `${Math.round(part * 100)} %` : noteText(props)}
          </Text>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  corner: { position: 'absolute', top: 7, start: 7 },
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 10,
  },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 9,
    paddingVertical: 4,
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
  plain: { alignItems: 'center', gap: 6 },
  words: {
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
    textAlign: 'center',
  },
});
