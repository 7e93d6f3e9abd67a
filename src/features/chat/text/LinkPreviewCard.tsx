import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';

import { ForeignPicture } from '../../../components/ForeignPicture';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { useTranslation } from '../../../i18n';
import { useTheme } from '../../../theme/ThemeProvider';
import { layout, radius, spacing, typography } from '../../../theme/tokens';
import { cachedLinkPreview, getLinkPreview } from './linkPreviews';
import { linkSafetyWarning } from './linkSafety';
import type { LinkPreview } from './parsePreview';

type Props = {
  url: string;
  /** Draws in the colours of the person's own bubble. */
  isOwnMessage: boolean;
  /** Reads the page without a tap, unless its address looks unsafe. */
  autoLoad: boolean;
  /**
   * Off where others stand around it already: what wasn't asked for is then shown
   * the next time.
   */
  mayGrow: boolean;
  /** Gets the address that the page was finally read from. */
  onOpenLink: (url: string) => void;
  /** What holding the message does: the card lies over it. */
  onLongPress?: () => void;
};

/** Shows under a message what page its link leads to. */
export const LinkPreviewCard = (props: Props) => (
  <Card key={props.url} {...props} />
);

function Card({
  url,
  isOwnMessage,
  autoLoad,
  mayGrow,
  onOpenLink,
  onLongPress,
}: Props) {
  const { t } = useTranslation();
  const colors = useCardColors(isOwnMessage);
  const [preview, setPreview] = useState(() => cachedLinkPreview(url));
  const [request, setRequest] = useState<'none' | 'automatic' | 'asked'>(
    autoLoad && !linkSafetyWarning(url) ? 'automatic' : 'none',
  );

  useEffect(() => {
    if (request === 'none' || preview !== undefined) return;
    let shown = true;
    void getLinkPreview(url).then((result) => {
      if (shown && (mayGrow || request === 'asked')) setPreview(result);
    });
    return () => {
      shown = false;
    };
  }, [request, mayGrow, preview, url]);

  if (preview)
    return (
      <PreviewCard
        preview={preview}
        colors={colors}
        onOpenLink={onOpenLink}
        onLongPress={onLongPress}
      />
    );
  if (request !== 'none' || preview === null) return null;
  return (
    <Pressable
      aria-label={t('misc', 'loadPreview')}
      onPress={() => setRequest('asked')}
      onLongPress={onLongPress}
      style={[styles.row, { backgroundColor: colors.ground }]}
    >
      <Icon name="link" size={16} color={colors.quiet} />
      <Text
        aria-hidden
        style={{ color: colors.quiet, fontSize: typography.sizeXs }}
      >
        {t('misc', 'tapLoadPreview')}
      </Text>
    </Pressable>
  );
}

type Colors = { ground: string; text: string; quiet: string };

function useCardColors(isOwnMessage: boolean): Colors {
  const theme = useTheme();
  return isOwnMessage
    ? {
        ground: 'rgba(255,255,255,0.16)',
        text: theme.bubbleOutgoingText,
        quiet: 'rgba(255,255,255,0.8)',
      }
    : {
        ground: theme.background,
        text: theme.textPrimary,
        quiet: theme.textSecondary,
      };
}

type PreviewProps = {
  preview: LinkPreview;
  colors: Colors;
  onOpenLink: (url: string) => void;
  onLongPress?: () => void;
};

function PreviewCard({
  preview,
  colors,
  onOpenLink,
  onLongPress,
}: PreviewProps) {
  const { url, title, description, imageUrl, siteName } = preview;
  return (
    <Pressable
      role="link"
      aria-label={`${title}, ${siteName}`}
      accessibilityHint={description ?? undefined}
      onPress={() => onOpenLink(url)}
      onLongPress={onLongPress}
      style={({ pressed }) => [
        styles.card,
        { backgroundColor: colors.ground },
        pressed && styles.pressed,
      ]}
    >
      {imageUrl && (
        <View style={styles.picture}>
          <ForeignPicture address={imageUrl} fit="cover" fadeMs={120} />
        </View>
      )}
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.site, { color: colors.quiet }]}>
          {siteName.toUpperCase()}
        </Text>
        <Text
          numberOfLines={2}
          style={[
            styles.title,
            { color: colors.text, fontSize: typography.sizeSm },
          ]}
        >
          {title}
        </Text>
        {description && (
          <Text
            numberOfLines={2}
            style={{ color: colors.quiet, fontSize: typography.sizeXs }}
          >
            {description}
          </Text>
        )}
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: spacing.xs,
    minHeight: layout.touchTarget,
    marginTop: spacing.xs,
    paddingHorizontal: spacing.md,
    borderRadius: radius.md,
  },
  card: {
    width: 280,
    maxWidth: '100%',
    marginTop: spacing.xs,
    borderRadius: radius.md,
    overflow: 'hidden',
  },
  pressed: { opacity: 0.8 },
  picture: { width: '100%', aspectRatio: 1.91 },
  texts: { gap: 2, padding: spacing.sm },
  site: { fontSize: 11, fontWeight: '600', letterSpacing: 0.4 },
  title: { fontWeight: '700' },
});
