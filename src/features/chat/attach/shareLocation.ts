import { t } from '../../../i18n';
import type { PlainKey } from '../../../i18n/types';
import {
  locationToContent,
  pickCurrentLocation,
  type Place,
} from '../../../media/locationService';
import { requireUserId } from '../../../services/signedInUser';
import { showAlert, showFailure } from '../../../store/dialogs';
import { showToast } from '../../../store/toasts';
import { sendCard } from '../../../sync/cards';
import {
  startLiveLocation,
  stopActiveLiveLocation,
} from '../../productivity/liveLocation';

const FAILURES = {
  permission: 'allowLocation',
  unavailable: 'locationUnknown',
  error: 'locationWrong',
} satisfies Record<string, PlainKey<'chat'>>;

const handleSendLocation = (
  conversationId: string,
  place: Place,
): Promise<void> =>
  sendCard({
    conversationId,
    senderId: requireUserId(),
    messageType: 'location',
    content: locationToContent(place),
  });

/** Null when the person was told why there is none. */
async function findPlace() {
  const found = await pickCurrentLocation();
  if (found.ok) return found;
  showAlert(
    t('chat', 'locationUnavailable'),
    t('chat', FAILURES[found.reason]),
  );
  return null;
}

export async function sendCurrentLocation(
  conversationId: string,
): Promise<void> {
  const found = await findPlace();
  if (!found) return;
  await handleSendLocation(conversationId, found.payload).catch(
    (error: unknown) => {
      console.warn('[Conversation] Could not send the location:', error);
      showAlert(t('chat', 'locationUnavailable'), t('chat', 'locationWrong'));
    },
  );
}

function sharedFor(minutes: number): string {
  if (minutes < 60) return t('chat', 'liveSharedMinutes', { count: minutes });
  return minutes === 60
    ? t('chat', 'liveSharedHour')
    : t('chat', 'liveSharedHours', { count: minutes / 60 });
}

export async function beginLiveLocation(
  conversationId: string,
  minutes: number,
): Promise<void> {
  const found = await findPlace();
  if (!found) return;
  const { payload, accuracy } = found;
  const { lat: latitude, lng: longitude } = payload;
  try {
    const { expiresAt } = await startLiveLocation(conversationId, minutes, {
      latitude,
      longitude,
      accuracy,
    });
    // Nobody is to be seen by a chat that wasn't told.
    await handleSendLocation(conversationId, {
      ...payload,
      live: true,
      expiresAt,
    }).catch((error: unknown) => {
      void stopActiveLiveLocation();
      throw error;
    });
    showToast(sharedFor(minutes), 'success');
  } catch (error) {
    console.warn('[Conversation] Could not share the live location:', error);
    showFailure(t('chat', 'liveFailed'), error);
  }
}

function chooseHowLong(conversationId: string): void {
  const option = (text: string, minutes: number) => ({
    text,
    icon: 'time-outline' as const,
    onPress: () => void beginLiveLocation(conversationId, minutes),
  });
  showAlert(t('chat', 'shareLive'), t('chat', 'liveBody'), [
    option(t('chat', 'min15'), 15),
    option(t('chat', 'hour1'), 60),
    option(t('chat', 'hours8'), 480),
    { text: t('common', 'cancel'), style: 'cancel' },
  ]);
}

/** Asks which, the place of now or a live one, and sends it to the chat. */
export function offerLocation(conversationId: string): void {
  showAlert(t('preview', 'location'), undefined, [
    {
      text: t('chat', 'shareLive'),
      icon: 'navigate-outline',
      onPress: () => chooseHowLong(conversationId),
    },
    {
      text: t('chat', 'sendCurrent'),
      icon: 'location-outline',
      onPress: () => void sendCurrentLocation(conversationId),
    },
    { text: t('common', 'cancel'), style: 'cancel' },
  ]);
}
