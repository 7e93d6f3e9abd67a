import { notifications } from '../../platform/notifications';
import type { ShownNotification } from '../../platform/notifications.types';
import {
  isMessageData,
  type MessageData,
  type PushRecord,
  trayDataOf,
} from '../../services/pushRecords';
import { signedInUserId } from '../../services/signedInUser';

export type Standing<Data extends PushRecord = PushRecord> = {
  shown: ShownNotification;
  record: Data;
};

const isMessage = (one: Standing): one is Standing<MessageData> =>
  isMessageData(one.record);

export const listTray = async (): Promise<Standing[]> =>
  (await notifications.listAsync()).map((shown) => ({
    shown,
    record: trayDataOf(shown),
  }));

export const takeFromTray = (gone: Standing[]) =>
  Promise.all(
    gone.map(({ shown }) =>
      notifications.dismissAsync(shown.request.identifier),
    ),
  );

const isOfMessage = ({ kind, conversationId }: PushRecord) =>
  conversationId !== undefined && (kind ?? 'message') === 'message';

const isOfAccount = ({ recipientId = '' }: PushRecord, userId: string | null) =>
  recipientId === '' || recipientId === userId;

/** A message of this chat of the active account, or what stands for several. */
export const isOfChat = (record: PushRecord, conversationId: string) =>
  isOfMessage(record) &&
  record.conversationId === conversationId &&
  isOfAccount(record, signedInUserId());

const shownAt = ({ shown, record }: Standing) => record.shownAt ?? shown.date;

/** Newest first. */
export async function listChatInTray(conversationId: string) {
  const all = (await listTray())
    .filter(({ record }) => isOfChat(record, conversationId))
    .sort((a, b) => shownAt(b) - shownAt(a));
  return {
    messages: all.filter(isMessage),
    summary: all.find(({ record }) => record.moreSummary),
  };
}

/** Whoever opens the application sees by themselves what is new. */
export async function clearTray(userId: string): Promise<void> {
  const tray = await listTray();
  const own = tray.filter(({ record }) => isOfAccount(record, userId));
  await takeFromTray(
    own.filter(
      ({ record }) =>
        isOfMessage(record) ||
        record.kind === 'missed_call' ||
        record.kind === 'task',
    ),
  );
  await notifications.setBadgeAsync(tray.length - own.length);
}

/** Afterwards nothing tells of this account any more. */
export async function emptyTrayOf(userId: string): Promise<void> {
  const tray = await listTray();
  await takeFromTray(tray.filter(({ record }) => isOfAccount(record, userId)));
}
