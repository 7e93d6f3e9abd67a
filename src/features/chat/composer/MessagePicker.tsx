import type { ComponentProps } from 'react';

import { Icon } from '../../../components/Icon';
import { useTranslation } from '../../../i18n';
import type { GifResult } from '../../../media/gifs';
import { EmojiPicker } from '../emoji/EmojiPicker';
import { GifMark } from '../gifs/GifMark';
import { GifPanel } from '../gifs/GifPanel';
import { StickerPanel } from '../stickers/StickerPanel';

/** The search, one row and who found it. */
const GIFS_WHILE_SEARCHING = 212;

type Props = Omit<ComponentProps<typeof EmojiPicker>, 'more'> & {
  onSendGif: (gif: GifResult) => void;
  /** Gets where its picture lies. */
  onSendSticker: (uri: string) => void;
};

/** Emoji for the text, and what is a message of its own. */
export function MessagePicker({ onSendGif, onSendSticker, ...picker }: Props) {
  const { t } = useTranslation();
  return (
    <EmojiPicker
      {...picker}
      more={[
        {
          key: 'gifs',
          label: t('picker', 'gifs'),
          icon: ({ color }) => <GifMark color={color} />,
          heightWhileSearching: GIFS_WHILE_SEARCHING,
          content: (onSearching) => (
            <GifPanel onSend={onSendGif} onSearching={onSearching} />
          ),
        },
        {
          key: 'stickers',
          label: t('picker', 'stickers'),
          icon: ({ isSelected, color }) => (
            <Icon
              name={isSelected ? 'images' : 'images-outline'}
              size={21}
              color={color}
            />
          ),
          content: () => <StickerPanel onSend={onSendSticker} />,
        },
      ]}
    />
  );
}
