import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { Button } from '../../../components/Button';
import { GoneNote, PageNote, PageProgress } from '../../../components/PageNote';
import { useBusy } from '../../../components/useBusy';
import type { Attachment } from '../../../database/records';
import { useTranslation } from '../../../i18n';
import { ensureAttachmentCached } from '../../../media/attachmentCache';
import { TilePicture } from '../bubbles/TilePicture';
import { openDocument } from './openDocument';
import type { PageFile } from './usePageFile';
import { fitted, type Size } from './zoom';

type Props = {
  file: PageFile;
  page: Size;
  /** The size of the picture in view; null until it is known. */
  onSize: ((size: Size | null) => void) | undefined;
};

/** A photo: first as the chat shows it, then all of it. */
export function PhotoPage({ file, page, onSize }: Props) {
  const { t } = useTranslation();
  const { attachment, address, isGone, isAskedFor, isFutile } = file;
  const [loaded, setLoaded] = useState<Size | null>(null);
  const [isUndrawn, setIsUndrawn] = useState(false);
  const isBroken = isUndrawn || isFutile;
  const width = loaded?.width ?? attachment?.width;
  const height = loaded?.height ?? attachment?.height;
  const isSizeKnown = Boolean(width && height);
  useEffect(() => {
    onSize?.(width && height ? { width, height } : null);
  }, [onSize, width, height]);

  if (isGone) return <GoneNote isAskedFor={isAskedFor} />;
  if (!attachment) return null;
  const preview = attachment.thumbnail;
  const hasPicture = address !== null && !isBroken;
  const size = width && height ? { width, height } : null;
  return (
    <View style={styles.page}>
      <View
        role="img"
        aria-label={t('preview', 'photo')}
        style={[styles.picture, fitted(size, page)]}
      >
        <TilePicture
          address={hasPicture ? address : null}
          preview={preview}
          isPreviewSharp={isBroken}
          fit={isSizeKnown ? 'cover' : 'contain'}
          isFullSize
          onLoad={setLoaded}
          onError={() => setIsUndrawn(true)}
        />
      </View>
      {isBroken && (
        <PageNote
          text={
            preview
              ? t('viewer', 'notFullSize')
              : t('bubble', 'photoUnreadable')
          }
        >
          {address !== null && <OpenElsewhere photo={attachment} />}
        </PageNote>
      )}
      {address === null && !isFutile && <PageProgress id={attachment.id} />}
    </View>
  );
}

/** What is too large for a page, as many a scan, isn't for them. */
function OpenElsewhere({ photo }: { photo: Attachment }) {
  const { t } = useTranslation();
  const [isOpening, openOnce] = useBusy();
  async function open() {
    const uri = await ensureAttachmentCached(photo);
    if (uri !== null) await openDocument(photo, uri);
  }
  return (
    <Button
      label={t('viewer', 'openWith')}
      isLoading={isOpening}
      onPress={() => openOnce(open)}
    />
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  picture: { overflow: 'hidden' },
});
