import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { IconButton } from '../../../components/IconButton';
import { LiveRegion } from '../../../components/LiveRegion';
import { GoneNote } from '../../../components/PageNote';
import { Pressable } from '../../../components/Pressable';
import { useBusy } from '../../../components/useBusy';
import type { Attachment } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { formatBytes } from '../../../media/formats';
import { radius, spacing } from '../../../theme/tokens';
import { documentType } from '../bubbles/documentType';
import { isPackage, openDocument, shareDocument } from './openDocument';
import { usePageFile } from './usePageFile';
import { ViewerHeader } from './ViewerHeader';

const PLAIN_TYPE = 'application/octet-stream';

type Props = { tapped: Attachment; onClose: () => void };

/** What a document is. Another application shows what stands in it. */
export function DocumentPage({ tapped, onClose }: Props) {
  const { t } = useTranslation();
  const file = usePageFile(tapped.id, { known: tapped, isCurrent: true });
  const document = file.attachment ?? tapped;
  const isHere = file.address !== null;
  const [isSharing, shareOnce] = useBusy();
  const [isOpening, openOnce] = useBusy();

  const withFile =
    (use: (document: Attachment, uri: string) => Promise<void>) => async () => {
      const uri = await ensureAttachmentCached(document);
      if (uri !== null) await use(document, uri);
    };

  const { fileName, mimeType, byteSize } = document;
  const type =
    mimeType && mimeType !== PLAIN_TYPE
      ? mimeType.slice(mimeType.lastIndexOf('/') + 1).toUpperCase()
      : t('chat', 'file');
  const isToInstall = isPackage(document);
  const action = t('viewer', isToInstall ? 'install' : 'openWith');

  return (
    <View style={styles.page}>
      {file.isGone ? (
        <GoneNote isAskedFor={file.isAskedFor} />
      ) : (
        <View style={styles.content}>
          <View style={styles.tile}>
            <Icon
              name={documentType(fileName).icon}
              size={isHere ? 52 : 44}
              color="#FFFFFF"
            />
          </View>
          {!isHere && !file.isFutile && (
            <ActivityIndicator size="large" color="#FFFFFF" />
          )}
          <LiveRegion>
            {!isHere && (
              <Text style={styles.detail}>
                {file.isFutile
                  ? t('chat', 'openFileFailed')
                  : t('bubble', 'downloading')}
              </Text>
            )}
          </LiveRegion>
          {isHere && (
            <>
              <Text role="heading" numberOfLines={3} style={styles.name}>
                {fileName || t('preview', 'document')}
              </Text>
              <Text style={styles.detail}>
                {type}
                {byteSize > 0 && ` • ${formatBytes(byteSize)}`}
              </Text>
              <Text style={styles.hint}>
                {t('viewer', isToInstall ? 'installHint' : 'opensOutside')}
              </Text>
              <Pressable
                testID="media-viewer-open-external"
                aria-label={t('viewer', 'openWith')}
                aria-busy={isOpening}
                disabled={isOpening}
                onPress={() => openOnce(withFile(openDocument))}
                style={({ pressed }) => [
                  styles.open,
                  (pressed || isOpening) && styles.pressed,
                ]}
              >
                {isOpening ? (
                  <ActivityIndicator size="small" color="#000000" />
                ) : (
                  <Icon name="open-outline" size={20} color="#000000" />
                )}
                <Text style={styles.openText}>
                  {isOpening ? t('viewer', 'opening') : action}
                </Text>
              </Pressable>
            </>
          )}
        </View>
      )}
      <ViewerHeader onClose={onClose}>
        <IconButton
          variant="glass"
          testID="media-viewer-share-or-save"
          icon="share-outline"
          label={t('viewer', 'share')}
          disabled={!isHere}
          busy={isSharing}
          onPress={() => shareOnce(withFile(shareDocument))}
        />
      </ViewerHeader>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: '#000000' },
  content: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    padding: spacing.xl,
    paddingTop: 64,
  },
  tile: {
    width: 96,
    height: 96,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: spacing.sm,
    borderRadius: radius.lg,
    backgroundColor: 'rgba(255,255,255,0.12)',
  },
  name: {
    color: '#FFFFFF',
    fontSize: 18,
    lineHeight: 25,
    fontWeight: '700',
    textAlign: 'center',
  },
  detail: { color: 'rgba(255,255,255,0.75)', fontSize: 14 },
  hint: {
    maxWidth: 280,
    color: 'rgba(255,255,255,0.75)',
    fontSize: 13,
    lineHeight: 19,
    textAlign: 'center',
  },
  open: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    marginTop: spacing.sm,
    paddingHorizontal: spacing.xl,
    borderRadius: radius.pill,
    backgroundColor: '#FFFFFF',
  },
  pressed: { opacity: 0.7 },
  openText: { color: '#000000', fontSize: 15, fontWeight: '700' },
});
