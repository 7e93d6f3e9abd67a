import { useTranslation } from '../../../i18n';
import { useViewOnceSupported } from '../../../sync/viewOnce';
import { PhotoEditor } from '../editor/PhotoEditor';
import { MultiSendPreview } from './MultiSendPreview';
import type { Picked, ReadyToSend } from './picked';
import { VideoTrimmer } from './trimmer/VideoTrimmer';

type Props = {
  picked: Picked;
  /** The name of the chat. */
  chatName: string;
  onCancel: () => void;
  onSend: (ready: ReadyToSend) => void;
};

/** What was picked, before it is sent: one alone can be worked on. */
export function PickedPreview({
  picked: { items, hd, draft },
  chatName,
  onCancel,
  onSend,
}: Props) {
  const { t } = useTranslation();
  const canBeOnce = useViewOnceSupported();
  const recipientLabel = chatName || t('chatList', 'chat');
  const only = items.length === 1 ? items[0] : undefined;

  if (only?.kind === 'image')
    return (
      <PhotoEditor
        uri={only.uri}
        recipientLabel={recipientLabel}
        initialCaption={draft}
        initialHd={hd}
        showHdToggle
        showViewOnceToggle={canBeOnce}
        onCancel={onCancel}
        onDone={({ uri, size, isFinal }, options) => {
          const changed = {
            mimeType: 'image/jpeg',
            byteSize: 0,
            thumbnail: null,
          };
          const photo = size ? { ...only, ...changed, ...size, uri } : only;
          onSend({ ...options, isFinal, items: [photo] });
        }}
      />
    );
  if (only?.kind === 'video')
    return (
      <VideoTrimmer
        video={only}
        recipientLabel={recipientLabel}
        onCancel={onCancel}
        onSend={onSend}
      />
    );
  return (
    <MultiSendPreview
      items={items}
      hd={hd}
      recipientLabel={recipientLabel}
      onCancel={onCancel}
      onSend={onSend}
    />
  );
}
