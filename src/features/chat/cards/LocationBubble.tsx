import { useEffect, useState, useSyncExternalStore } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';

import { Icon } from '../../../components/Icon';
import { Pressable } from '../../../components/Pressable';
import type { Message } from '../../../database/records';
import { t } from '../../../i18n';
import {
  coordinatesOf,
  mapsOpenUrl,
  type Place,
} from '../../../media/locationService';
import { links } from '../../../platform/links';
import { serverNow } from '../../../services/serverClock';
import { showAlert } from '../../../store/dialogs';
import { letterSpacing, radius } from '../../../theme/tokens';
import { formatClockTime } from '../../../utils/formatDate';
import {
  fetchLiveLocation,
  isStoppedHere,
  type LivePlace,
  stopLiveLocation,
  subscribeToLiveLocation,
} from '../../productivity/liveLocation';
import { useSight } from '../bubbles/inSight';
import { INSET } from '../bubbles/MessageText';
import type { BubbleColors } from '../bubbles/useBubbleColors';
import { shownPreview } from '../text/shownText';
import { PlaceMap } from './PlaceMap';
import { useLiveItem } from './useLiveItem';

type Props = {
  message: Message;
  place: Place | null;
  isOwnMessage: boolean;
  colors: BubbleColors;
  onLongPress: () => void;
};

const READ_EVERY_MS = 15_000;
/** No sharing is that long, and so much later the server knows nothing of it. */
const DAY_MS = 24 * 60 * 60 * 1_000;

async function openInMaps({ lat, lng }: Place, label: string): Promise<void> {
  const tell = (text: string) => showAlert(t('bubble', 'openInMaps'), text);
  try {
    const url = mapsOpenUrl(lat, lng, label);
    if (await links.canOpenAsync(url)) await links.openAsync(url);
    else tell(t('bubble', 'noMapsApp'));
  } catch {
    tell(t('bubble', 'mapsFailed'));
  }
}

/** On time also for a bubble that was drawn long before anybody saw it. */
function useIsOver(end: number): boolean {
  const [isOver, setIsOver] = useState(() => end <= serverNow().getTime());
  useEffect(() => {
    const left = end - serverNow().getTime();
    if (!(left < DAY_MS)) return;
    const timer = setTimeout(() => setIsOver(true), left);
    return () => clearTimeout(timer);
  }, [end]);
  return isOver;
}

/** The sharing that a message names, as far as it is known. Null for a plain place. */
function useSharing(message: Message, place: Place | null, isInSight: boolean) {
  const { conversationId, senderId } = message;
  const end = place?.live ? Date.parse(place.expiresAt ?? '') : NaN;
  const expiresAt = Number.isNaN(end) ? null : new Date(end).toISOString();
  const [left] = useState(() => end - serverNow().getTime());
  const isOver = useIsOver(end);
  const isKnown = Math.abs(left) < DAY_MS;
  const { item, show } = useLiveItem<LivePlace>({
    kind: 'location',
    id: isKnown ? `${conversationId} ${senderId} ${expiresAt}` : null,
    keptWith: message,
    isInSight,
    read: () =>
      fetchLiveLocation(
        { conversationId, expiresAt: expiresAt ?? '' },
        senderId,
      ),
    everyMs: (known) => (known?.hasEnded ? null : READ_EVERY_MS),
  });
  const isStopped = useSyncExternalStore(
    subscribeToLiveLocation,
    () => expiresAt !== null && isStoppedHere({ conversationId, expiresAt }),
  );
  if (expiresAt === null) return null;
  return {
    expiresAt,
    place: item?.place ?? null,
    isRunning: left < DAY_MS && !isOver && !isStopped && !item?.hasEnded,
    stop() {
      show({ place: item?.place ?? null, hasEnded: true });
      void stopLiveLocation({ conversationId, expiresAt });
    },
  };
}

/** Without a name for where it began, the numbers move along with the map. */
const nameOf = (began: Place, now: Place): string =>
  began.label === coordinatesOf(began) ? coordinatesOf(now) : began.label;

/** Where somebody is or was, on a map. */
export function LocationBubble({
  message,
  place,
  isOwnMessage,
  colors,
  onLongPress,
}: Props) {
  const { fontScale } = useWindowDimensions();
  const { ref, isInSight } = useSight(message);
  const sharing = useSharing(message, place, isInSight);
  const shown = place && { ...place, ...sharing?.place };
  const label =
    place && shown ? nameOf(place, shown) : t('bubble', 'noLocation');
  const isRunning = sharing?.isRunning ?? false;
  const state =
    sharing &&
    (isRunning
      ? t('bubble', 'liveUntil', { time: formatClockTime(sharing.expiresAt) })
      : t('bubble', 'liveEnded'));
  // The name is that of where the sharing began.
  const isNamed = !sharing?.place;
  return (
    <Pressable
      ref={ref}
      // Browsers read no hints.
      aria-label={[shown ? t('bubble', 'viewOnMap', { label }) : label, state]
        .filter(Boolean)
        .join(', ')}
      onPress={shown && (() => void openInMaps(shown, isNamed ? label : ''))}
      onLongPress={onLongPress}
      collapsable={false}
    >
      <View aria-hidden>
        <PlaceMap place={shown} isLive={isRunning} isInSight={isInSight} />
      </View>
      <View style={styles.words}>
        <View style={styles.line}>
          <Icon
            name={sharing ? 'navigate' : 'location'}
            size={16}
            color={sharing && !isRunning ? colors.quiet : colors.accent}
            style={styles.icon}
          />
          <Text
            numberOfLines={2}
            style={[styles.label, { color: colors.text }]}
          >
            {shownPreview(label)}
          </Text>
        </View>
        {/* As high whatever it says: nothing below moves when a sharing ends. */}
        <View
          style={[styles.line, styles.state, { height: 2 * LINE * fontScale }]}
        >
          <Text
            numberOfLines={2}
            style={[styles.until, { color: colors.quiet }]}
          >
            {state}
          </Text>
          {isRunning && isOwnMessage ? (
            <Pressable
              aria-label={t('bubble', 'stopSharing')}
              reach={[6, 9]}
              onPress={sharing?.stop}
              style={({ pressed }) => [
                styles.stop,
                { backgroundColor: colors.inset },
                pressed && styles.pressed,
              ]}
            >
              <Text style={[styles.stopText, { color: colors.text }]}>
                {t('chat', 'stop')}
              </Text>
            </Pressable>
          ) : (
            shown && (
              <Text
                aria-hidden
                numberOfLines={1}
                style={[styles.hint, { color: colors.accent }]}
              >
                {t('bubble', 'openInMaps').toUpperCase()}
              </Text>
            )
          )}
        </View>
      </View>
    </Pressable>
  );
}

/** Of what is said of a sharing: two have room, which Arabic needs. */
const LINE = 14;

const styles = StyleSheet.create({
  words: { paddingTop: 7, paddingHorizontal: INSET },
  line: { flexDirection: 'row', gap: 6 },
  icon: { lineHeight: 21 },
  label: { flexShrink: 1, fontSize: 15, lineHeight: 21, fontWeight: '600' },
  state: { alignItems: 'center' },
  until: { flex: 1, fontSize: 12, lineHeight: LINE },
  hint: {
    fontSize: 11,
    fontWeight: '700',
    letterSpacing: letterSpacing(0.4),
  },
  stop: { paddingHorizontal: 12, borderRadius: radius.pill },
  stopText: { fontSize: 13, lineHeight: 26, fontWeight: '700' },
  pressed: { opacity: 0.7 },
});
