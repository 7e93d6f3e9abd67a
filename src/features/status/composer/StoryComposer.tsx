import { useEffect, useRef, useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { DarkWindow } from '../../../components/DarkWindow';
import { TextDialog } from '../../../components/photoTools/TextDialog';
import {
  ToolButton,
  ToolPlate,
} from '../../../components/photoTools/ToolButton';
import { WorkedOnPicture } from '../../../components/photoTools/WorkedOnPicture';
import { useKeyboardOpen } from '../../../components/useKeyboardOpen';
import { useTranslation } from '../../../i18n';
import type { ImageSize } from '../../../platform/imageEditor.types';
import { askInPassing } from '../../../store/dialogs';
import { spacing } from '../../../theme/tokens';
import { MAX_OVERLAY_TEXT } from '../parseOverlays';
import type { StatusOverlay } from '../status';
import { EmojiRow } from './EmojiRow';
import { storyArea } from './storyArea';
import { StoryCanvas } from './StoryCanvas';
import { StoryFooter, useFooterHeight } from './StoryFooter';
import { StoryTools, type TextSize } from './StoryTools';
import { TouchedFrame } from './TouchedFrame';
import { useOverlays } from './useOverlays';
import { useStoryPhoto } from './useStoryPhoto';

type Props = {
  visible: boolean;
  mediaUri: string | null;
  isPosting: boolean;
  onCancel: () => void;
  /** The file is null when the photo stayed as it was picked. */
  onPost: (
    caption: string,
    overlays: StatusOverlay[],
    editedUri: string | null,
  ) => void;
};

const SIZES: Record<TextSize, number> = {
  smallText: 22,
  mediumText: 30,
  largeText: 42,
};
const EMOJI = { type: 'emoji', size: 44, color: '#FFFFFF' } as const;
const VIDEO = /\.(?:mp4|mov|m4v|3gp|webm)(?:$|\?)/i;

type Pen = { color: string; textSize: TextSize };

/** Dresses a photo before it is shared. */
export function StoryComposer({ visible, mediaUri, ...props }: Props) {
  // The next photo finds them as they were, and all else anew.
  const [pen, setPen] = useState<Pen>({
    color: '#FFFFFF',
    textSize: 'mediumText',
  });
  return visible && mediaUri !== null ? (
    <OpenComposer
      key={mediaUri}
      {...props}
      mediaUri={mediaUri}
      pen={pen}
      onPen={(change) => setPen({ ...pen, ...change })}
    />
  ) : null;
}

type OpenProps = Omit<Props, 'visible' | 'mediaUri'> & {
  mediaUri: string;
  pen: Pen;
  onPen: (change: Partial<Pen>) => void;
};

function OpenComposer({
  mediaUri,
  isPosting,
  onCancel,
  onPost,
  pen,
  onPen,
}: OpenProps) {
  const { t } = useTranslation();
  const insets = useSafeAreaInsets();
  const footerHeight = useFooterHeight();
  const isKeyboardOpen = useKeyboardOpen(true);
  const isPhoto = !VIDEO.test(mediaUri);
  const { photo, isWorking, ...editing } = useStoryPhoto(mediaUri);
  const [caption, setCaption] = useState('');
  const [text, setText] = useState('');
  const [isWriting, setIsWriting] = useState(false);
  const [isEmojiOpen, setIsEmojiOpen] = useState(false);

  const [room, setRoom] = useState<ImageSize>({ width: 0, height: 0 });
  const size = storyArea(room);
  const area = {
    ...size,
    x: (room.width - size.width) / 2,
    y: (room.height - size.height) / 2,
  };
  const isBusy = isPosting || isWorking;
  const on = useOverlays(area, isBusy);
  const { overlays, touched } = on;
  const handle = touched === null ? undefined : on.handles[touched];

  const forgetQuestion = useRef<() => void>(undefined);
  useEffect(() => () => forgetQuestion.current?.(), []);
  function close(): void {
    // What is on its way out has to be stopped at once.
    const isBare = overlays.length === 0 && !caption.trim() && !text.trim();
    if (isPosting || isBare) return onCancel();
    forgetQuestion.current = askInPassing({
      title: t('editor', 'discardDrawing'),
      body: t('editor', 'discardDrawingBody'),
      yes: t('editor', 'discard'),
      onYes: onCancel,
    });
  }
  function askToClear(): void {
    forgetQuestion.current = askInPassing({
      title: t('updates', 'removeAddedQuestion'),
      yes: t('contactInfo', 'remove'),
      onYes: on.clear,
    });
  }
  function putOnPhoto(): void {
    const value = text.trim();
    const { color, textSize } = pen;
    if (value) on.add({ type: 'text', value, size: SIZES[textSize], color });
    setText('');
    setIsWriting(false);
  }
  function share(): void {
    Keyboard.dismiss();
    editing.finish((editedUri) => onPost(caption.trim(), overlays, editedUri));
  }

  // What is shared is all of it as it was when that was said.
  const resting = isBusy && styles.resting;
  return (
    <DarkWindow label={t('preview', 'photo')} onClose={close}>
      <GestureDetector gesture={on.dragging} touchAction="none">
        <View
          style={[styles.room, { bottom: footerHeight }]}
          onLayout={({ nativeEvent: { layout } }) => {
            setRoom(layout);
            photo.setArea(storyArea(layout));
          }}
        >
          <View style={[StyleSheet.absoluteFill, resting]}>
            <StoryCanvas area={area} on={on}>
              {isPhoto && <WorkedOnPicture photo={photo} />}
            </StoryCanvas>
          </View>
          <View style={[styles.top, { paddingTop: insets.top + spacing.sm }]}>
            <ToolPlate>
              <ToolButton
                icon="close"
                label={t('common', 'cancel')}
                onPress={close}
              />
            </ToolPlate>
            {!isKeyboardOpen && (
              <View style={resting}>
                <StoryTools
                  isPhoto={isPhoto}
                  textSize={pen.textSize}
                  onTextSize={(textSize) => onPen({ textSize })}
                  isFull={on.isFull}
                  isEmpty={overlays.length === 0}
                  isEmojiOpen={isEmojiOpen}
                  onWrite={() => setIsWriting(true)}
                  onEmoji={() => setIsEmojiOpen(!isEmojiOpen)}
                  onCrop={editing.crop}
                  onTurn={editing.turn}
                  onClear={askToClear}
                />
              </View>
            )}
          </View>
          {touched !== null && handle && (
            <TouchedFrame
              handle={{
                ...handle,
                left: area.x + handle.left,
                top: area.y + handle.top,
              }}
              room={room}
              style={resting}
              onRemove={() => on.remove(touched)}
            />
          )}
        </View>
      </GestureDetector>
      <StoryFooter
        above={
          isEmojiOpen && (
            <EmojiRow
              disabled={isBusy || on.isFull}
              onPick={(value) => on.add({ ...EMOJI, value })}
            />
          )
        }
        caption={caption}
        onChangeCaption={setCaption}
        isBusy={isBusy}
        // Others would see nothing either.
        canShare={!isPhoto || photo.size !== null}
        onShare={share}
      />
      <TextDialog
        isOpen={isWriting}
        text={text}
        onChangeText={setText}
        maxLength={MAX_OVERLAY_TEXT}
        color={pen.color}
        onChangeColor={(color) => onPen({ color })}
        onDone={putOnPhoto}
        onBack={() => setIsWriting(false)}
      />
    </DarkWindow>
  );
}

const styles = StyleSheet.create({
  room: { position: 'absolute', top: 0, start: 0, end: 0 },
  resting: { pointerEvents: 'none' },
  top: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.md,
    pointerEvents: 'box-none',
  },
});
