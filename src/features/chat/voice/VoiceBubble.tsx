/*
 * Draws a voice message: play button, waveform, time, small buttons, the speaker's picture and,
 * once there is one, the transcript below. VoiceBubble works out whether the recording can be
 * played here and what note to show instead of the time; the buttons follow from these two.
 * Presses go to the shared voice player, and where it finds no file, the bubble fetches it. The
 * parts read the player's store themselves, so progress in playing doesn't render the whole bubble
 * anew.
 */
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';

import { Avatar } from '../../../components/Avatar';
import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import { ReadableText } from '../../../components/ReadableText';
import type { Attachment, Message } from '../../../database/records';
import { t } from '../../../i18n';
import { formatDuration } from '../../../media/formats';
import { useAuthStore } from '../../../services/authStore';
import { useChatTextScale } from '../../../theme/appearanceStore';
import type { IconName } from '../../../theme/iconName';
import { tint } from '../../../theme/themes';
import { useTheme } from '../../../theme/ThemeProvider';
import { radius, typography } from '../../../theme/tokens';
import type { TileNote } from '../bubbles/tileNote';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { useMediaFile } from '../bubbles/useMediaFile';
import { useTileNote } from '../bubbles/useTileNote';
import { useIsOpened } from '../openChat/afterOpening';
import { BARS_WIDTH } from './soundLevels';
import { transcribe, useIsTranscribing } from './transcribe';
import {
  nextSpeed,
  prepareVoice,
  toggleVoice,
  useVoicePlayer,
  type VoiceNote,
} from './voicePlayer';
import { Waveform } from './Waveform';

/**
 * Used while the message has no attachment, so that the waveform and the time get a note all the
 * same. Time recognizes it by its id.
 */
const NOT_ANNOUNCED: VoiceNote = { id: '', durationMs: null };

/**
 * Shared by the play button and the small badge at the speaker's picture, so both match.
 */
type SignColors = { ground: string; sign: string };

type Props = {
  message: Message;
  /**
   * Undefined as long as the message has come without it; presses then only ask for a fetch.
   */
  attachment: Attachment | undefined;
  isOwnMessage: boolean;
  senderName: string | null;
  senderAvatarUrl: string | null;
  colors: BubbleColors;
  /** What stands in its middle takes the finger from the bubble. */
  onLongPress: () => void;
};

/** A voice message. */
export function VoiceBubble({
  message,
  attachment,
  isOwnMessage,
  senderName,
  senderAvatarUrl,
  colors,
  onLongPress,
}: Props) {
  const theme = useTheme();
  const scale = useChatTextScale();
  const { address, fetching, fetchNow } = useMediaFile(attachment, 'voice');
  const note = attachment ?? NOT_ANNOUNCED;
  // A stored file counts before its address is known, but no longer once fetching has failed: the
  // button would go on offering to play instead of to retry.
  const isHere =
    address !== null || Boolean(attachment?.localUri && fetching !== 'failed');
  const { createdAt, syncStatus } = message;
  // Null means there is nothing to tell, and only then do the time, the speed and the transcribe
  // button appear. The play button gets this note only when the file isn't here, so a message that
  // is still being sent can already be played.
  const state = useTileNote(
    // One that didn't go out can be heard all the same.
    { createdAt, syncStatus: syncStatus === 'failed' ? 'sent' : syncStatus },
    attachment,
    { isHere, fetching },
  );
  // The pair is swapped for one's own messages.
  const button = isOwnMessage
    ? { ground: '#FFFFFF', sign: theme.brand }
    : { ground: theme.brand, sign: '#FFFFFF' };
  const player = (
    <View style={styles.bubble}>
      <PlayButton
        id={note.id}
        obstacle={isHere ? null : state}
        colors={button}
        onPressIn={() => {
          // Runs when the finger comes down, so preparing begins before the press is complete.
          if (attachment && isHere) prepareVoice(attachment);
        }}
        onPress={() => {
          // toggleVoice answers false when the file turns out to be missing, although it counted
          // as here; the press then starts a fetch instead of doing nothing.
          if (attachment && isHere)
            void toggleVoice(attachment).then((isThere) => {
              if (!isThere) fetchNow();
            });
          else fetchNow();
        }}
      />
      <View style={styles.player}>
        <Waveform
          note={note}
          waveform={attachment?.waveform}
          heardColor={colors.accent}
          color={tint(colors.text, isOwnMessage ? 0.4 : 0.25)}
        />
        <View style={styles.line}>
          {/* The place is read with the waveform. */}
          <Text
            accessible={state !== null}
            aria-hidden={state === null}
            style={[styles.time, { color: colors.quiet }]}
          >
            <Time note={note} state={state} />
          </Text>
          {state === null && attachment?.transcript === null && (
            <TranscribeButton
              message={message}
              attachment={attachment}
              colors={colors}
              onLongPress={onLongPress}
            />
          )}
          {state === null && (
            <SpeedButton colors={colors} onLongPress={onLongPress} />
          )}
        </View>
      </View>
      <Speaker
        isSelf={isOwnMessage}
        name={senderName}
        avatarUrl={senderAvatarUrl}
        badge={button}
        edge={colors.ground}
      />
    </View>
  );
  // Null means not transcribed yet and brings the button; a string is a finished transcript. One
  // without text is finished too, and is shown as "no speech", so the button doesn't come back.
  if (typeof attachment?.transcript !== 'string') return player;
  return (
    <>
      {player}
      <View style={styles.transcript}>
        <ReadableText
          text={attachment.transcript || t('bubble', 'noSpeech')}
          style={{
            color: colors.text,
            fontSize: Math.round(typography.sizeSm * scale),
            lineHeight: Math.round(20 * scale),
          }}
        />
      </View>
    </>
  );
}

type SpeakerProps = {
  isSelf: boolean;
  name: string | null;
  avatarUrl: string | null;
  badge: SignColors;
  /**
   * The colour of the bubble, drawn around the badge so that it looks cut out of the picture.
   */
  edge: string;
};

/** Who is heard. */
function Speaker({ isSelf, name, avatarUrl, badge, edge }: SpeakerProps) {
  // For others the selector gives null, so a change to one's own profile doesn't render their
  // bubbles. Until the profile is there, one's own name comes from the message.
  const profile = useAuthStore((state) => (isSelf ? state.profile : null));
  return (
    <View>
      <Avatar
        name={profile?.displayName ?? name}
        url={isSelf ? profile?.avatarUrl : avatarUrl}
        size={36}
      />
      <View
        style={[
          styles.badge,
          { backgroundColor: badge.ground, borderColor: edge },
        ]}
      >
        <Icon name="mic" size={9} color={badge.sign} />
      </View>
    </View>
  );
}

type ButtonProps = {
  id: string;
  /** What keeps it from playing. */
  obstacle: TileNote | null;
  colors: SignColors;
  onPressIn: () => void;
  onPress: () => void;
};

/**
 * A note that isn't listed has no icon, and PlayButton shows a spinner for it.
 */
const SIGNS: Partial<Record<TileNote, IconName>> = {
  tapRetry: 'refresh',
  gone: 'cloud-offline-outline',
  onItsWay: 'time-outline',
};

/**
 * `presses` carries onPressIn and onPress through to the Pressable unchanged.
 */
function PlayButton({ id, obstacle, colors, ...presses }: ButtonProps) {
  // Selects a boolean, so when another message starts, only the buttons whose answer changes are
  // drawn again.
  const isPlaying = useVoicePlayer(({ playingId }) => playingId === id);
  // With tapRetry and gone the button still works, since a press then leads to fetchNow. Under
  // other notes there is nothing to do but wait.
  const isUseless =
    obstacle !== null && obstacle !== 'tapRetry' && obstacle !== 'gone';
  // An obstacle goes before the playing state; without one, the sign is either pause or play.
  const sign = obstacle ? SIGNS[obstacle] : isPlaying ? 'pause' : 'play';
  const label =
    obstacle === 'tapRetry'
      ? 'retryDownloadVoice'
      : isPlaying
        ? 'pauseVoice'
        : 'playVoice';
  return (
    <Pressable
      aria-label={t('bubble', label)}
      disabled={isUseless}
      reach={4}
      {...presses}
      style={({ pressed }) => [
        styles.play,
        { backgroundColor: colors.ground },
        (pressed || isUseless) && styles.pressed,
      ]}
    >
      {sign ? (
        <Icon
          name={sign}
          size={22}
          color={colors.sign}
          style={sign === 'play' && styles.triangle}
        />
      ) : (
        <ActivityIndicator size="small" color={colors.sign} />
      )}
    </Pressable>
  );
}

type TimeProps = { note: VoiceNote; state: TileNote | null };

/** How far it was heard, or how long it is. */
function Time({ note, state }: TimeProps) {
  const { id, durationMs } = note;
  // Selects the finished text, so it renders when the text changes and not on each report of
  // progress. A message of 48,000 ms shows its full length while untouched, zero when it starts
  // playing, and then its place, which stays when it is paused.
  const time = useVoicePlayer(({ playingId, places }) =>
    formatDuration(places[id] || (playingId === id ? 0 : (durationMs ?? 0))),
  );
  // Comes after the store hook, which has to run on every render whatever the note is.
  switch (state) {
    case 'sending':
      return t('bubble', 'sending');
    case 'gone':
      return t('conversation', 'mediaUnavailable');
    case 'tapRetry':
      return t('bubble', 'tapRetry');
    default:
      // Reached without a note and with notes not named above: the time, unless there is no
      // attachment yet.
      return id === '' ? t('bubble', 'onItsWay') : time;
  }
}

type SpeedProps = Pick<Props, 'colors' | 'onLongPress'>;

function SpeedButton({ colors, onLongPress }: SpeedProps) {
  // One speed for all voice messages: a press here changes the number in each bubble.
  const speed = useVoicePlayer((state) => state.speed);
  const style = [styles.speed, { backgroundColor: colors.inset }];
  // Built once for both branches below, so that nothing shifts when the button becomes pressable.
  const text = (
    <Text style={[styles.speedText, { color: colors.accent }]}>{speed}x</Text>
  );
  // It looks the same before it can be pressed.
  if (!useIsOpened())
    return (
      <View aria-hidden style={style}>
        {text}
      </View>
    );
  return (
    <Pressable
      step="speed"
      aria-label={t('bubble', 'playbackSpeed', { speed: String(speed) })}
      reach={8}
      onPress={nextSpeed}
      onLongPress={onLongPress}
      style={style}
    >
      {text}
    </Pressable>
  );
}

type TranscribeProps = SpeedProps & {
  message: Message;
  /**
   * Required here, unlike in Props: the button is drawn only where a transcript is null, and so
   * where an attachment exists.
   */
  attachment: Attachment;
};

function TranscribeButton({
  message,
  attachment,
  colors,
  onLongPress,
}: TranscribeProps) {
  // Kept outside the component, by attachment, so a bubble that is mounted again still shows the
  // spinner.
  const isRunning = useIsTranscribing(attachment.id);
  const style = [styles.speed, { backgroundColor: colors.inset }];
  const sign = isRunning ? (
    <ActivityIndicator size={16} color={colors.accent} />
  ) : (
    <Icon name="document-text-outline" size={16} color={colors.accent} />
  );
  // Looks the same but takes no presses until the chat is opened; the hooks above have run by
  // then, in the same order as later.
  if (!useIsOpened()) return <View style={style}>{sign}</View>;
  // Disabled while running; transcribe also turns away a second call by itself. The button goes
  // when the attachment arrives with its transcript.
  return (
    <Pressable
      aria-label={t('bubble', 'transcribe')}
      aria-busy={isRunning}
      disabled={isRunning}
      reach={[4, 8]}
      onPress={() => void transcribe(message, attachment)}
      onLongPress={onLongPress}
      style={style}
    >
      {sign}
    </Pressable>
  );
}

/**
 * Half of it is the corner radius, which makes the button a circle.
 */
const PLAY = 40;

/**
 * The player is as wide as its bars but may shrink in a narrow bubble. Digits of equal width keep
 * the time from trembling as it counts.
 */
const styles = StyleSheet.create({
  bubble: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  play: {
    width: PLAY,
    height: PLAY,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: PLAY / 2,
  },
  pressed: { opacity: 0.6 },
  // Its middle is where it is heaviest.
  triangle: { left: 1.5 },
  player: { width: BARS_WIDTH, flexShrink: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  time: {
    flexGrow: 1,
    fontSize: 12,
    lineHeight: 16,
    fontVariant: ['tabular-nums'],
  },
  speed: { paddingHorizontal: 7, borderRadius: radius.pill },
  speedText: { fontSize: 11, lineHeight: 16, fontWeight: '700' },
  transcript: { maxWidth: 280, marginTop: 6 },
  badge: {
    position: 'absolute',
    end: -4,
    bottom: -2,
    width: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderRadius: 9,
  },
});
