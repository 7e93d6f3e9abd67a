import { create } from 'zustand';

import { secureStore } from '../platform/secureStore';
import type {
  AccountPlainKey,
  AccountSecureKey,
  SessionKey,
} from './accountKeys';

/**
 * The places that an account can live in on this phone, each with its own
 * database, session, secrets and media. The order is that of every list.
 */
export const SLOT_IDS = ['', '1', '2', '3'] as const;
export type SlotId = (typeof SLOT_IDS)[number];
export const MAX_ACCOUNTS = SLOT_IDS.length;

export type SlotAccount = {
  slot: SlotId;
  userId: string;
  username: string;
  displayName: string;
  avatarUrl: string | null;
  phone: string | null;
};

type Asked =
  | {
      type: 'open_chat';
      conversationId: string;
      name?: string;
      /** At which it opens, instead of its end. */
      messageId?: string;
    }
  | { type: 'open_link'; path: string }
  | { type: 'open_room'; roomId: string }
  | { type: 'calls_tab' | 'open_todo' | 'chats_restored' }
  | {
      type: 'open_call' | 'answer_call';
      conversationId: string;
      invitationId: string | null;
    };

/** What a tap asked for before the right account was there to show it. */
export type PendingAccountAction = Asked & {
  /** Nobody else sees it open. Null: whoever comes. */
  userId: string | null;
};

const ACTIVE_SLOT_KEY = 'ovu_active_account_slot';
const REGISTRY_KEY = 'ovu_account_slots_v1';
const PENDING_ACTION_KEY = 'ovu_pending_account_action';
const ADDING_FROM_KEY = 'ovu_adding_account_from';
const alertsKey = (slot: SlotId) => `ovu_account_alerts_${slot || '0'}`;

/** Values of the phone itself, not of an account. Empty counts as absent. */
function readKv(key: string): string | null {
  try {
    return secureStore.getItem(key) || null;
  } catch (error) {
    console.warn('[accounts] Could not read a phone-level value:', error);
    return null;
  }
}

/** The script stands still for each write, so only changes are written. */
function writeKv(key: string, value: string): void {
  if (value === (readKv(key) ?? '')) return;
  try {
    secureStore.setItem(key, value);
  } catch (error) {
    console.warn('[accounts] Could not write a phone-level value:', error);
  }
}

export const isSlotId = (value: unknown): value is SlotId =>
  SLOT_IDS.some((slot) => slot === value);

// The first slot's id is empty, and an empty value means none.
const encodeSlot = (slot: SlotId) => `s${slot}`;

function decodeSlot(value: string | null): SlotId | null {
  const slot = value?.startsWith('s') ? value.slice(1) : null;
  return isSlotId(slot) ? slot : null;
}

/** Fixed while the process lives: another account means a restart. */
export const ACTIVE_SLOT: SlotId = decodeSlot(readKv(ACTIVE_SLOT_KEY)) ?? '';

export const writeActiveSlot = (slot: SlotId) =>
  writeKv(ACTIVE_SLOT_KEY, encodeSlot(slot));

export const scopedKey = (
  key: AccountSecureKey | AccountPlainKey | SessionKey,
  slot: SlotId = ACTIVE_SLOT,
): string => (slot === '' ? key : `${key}_s${slot}`);

export function scopedFileName(
  name: string,
  slot: SlotId = ACTIVE_SLOT,
): string {
  if (slot === '') return name;
  const dot = name.lastIndexOf('.');
  const end = dot > 0 ? dot : name.length;
  return `${name.slice(0, end)}_s${slot}${name.slice(end)}`;
}

function isSlotAccount(value: unknown): value is SlotAccount {
  if (typeof value !== 'object' || value === null) return false;
  const { slot, userId } = value as Partial<SlotAccount>;
  return isSlotId(slot) && typeof userId === 'string' && userId !== '';
}

function parse(text: string | null): unknown {
  try {
    return text === null ? null : JSON.parse(text);
  } catch {
    return null;
  }
}

function readRegistry(): SlotAccount[] {
  const entries = parse(readKv(REGISTRY_KEY));
  return Array.isArray(entries) ? entries.filter(isSlotAccount) : [];
}

function writeRegistry(accounts: SlotAccount[]): void {
  writeKv(REGISTRY_KEY, JSON.stringify(accounts));
  refreshAccountSlotsStore();
}

export const bySlot = (a: SlotAccount, b: SlotAccount): number =>
  SLOT_IDS.indexOf(a.slot) - SLOT_IDS.indexOf(b.slot);

export const listAccounts = (): SlotAccount[] => readRegistry().sort(bySlot);

export const accountInSlot = (slot: SlotId) =>
  listAccounts().find((account) => account.slot === slot) ?? null;

export const accountOfUser = (userId: string) =>
  listAccounts().find((account) => account.userId === userId) ?? null;

export const otherAccounts = () =>
  listAccounts().filter((account) => account.slot !== ACTIVE_SLOT);

export const userIdsOnThisPhone = () =>
  listAccounts().map((account) => account.userId);

/** One entry a slot and one a user: the new one replaces both. */
export function rememberAccount(account: SlotAccount): void {
  const others = readRegistry().filter(
    ({ slot, userId }) => slot !== account.slot && userId !== account.userId,
  );
  writeRegistry([...others, account]);
}

export const forgetAccount = (slot: SlotId) =>
  writeRegistry(readRegistry().filter((account) => account.slot !== slot));

/** Notifications of an account that nobody has looked at yet. */
export const accountAlerts = (slot: SlotId) =>
  Number(readKv(alertsKey(slot))) || 0;

export function bumpAccountAlerts(slot: SlotId): void {
  writeKv(alertsKey(slot), String(accountAlerts(slot) + 1));
  refreshAccountSlotsStore();
}

export function clearAccountAlerts(slot: SlotId): void {
  writeKv(alertsKey(slot), '');
  refreshAccountSlotsStore();
}

export const otherAccountAlerts = () =>
  otherAccounts().reduce((sum, { slot }) => sum + accountAlerts(slot), 0);

export const setPendingAccountAction = (action: PendingAccountAction | null) =>
  writeKv(PENDING_ACTION_KEY, action ? JSON.stringify(action) : '');

function isPendingAction(value: unknown): value is PendingAccountAction {
  if (typeof value !== 'object' || value === null) return false;
  const { type, userId, conversationId, path, roomId } = value as Record<
    string,
    unknown
  >;
  if (userId !== null && typeof userId !== 'string') return false;
  switch (type) {
    case 'calls_tab':
    case 'open_todo':
    case 'chats_restored':
      return true;
    case 'open_link':
      return typeof path === 'string';
    case 'open_room':
      return typeof roomId === 'string';
    case 'open_chat':
    case 'open_call':
    case 'answer_call':
      return typeof conversationId === 'string';
    default:
      return false;
  }
}

/** Hands the action over once. */
export function takePendingAccountAction(): PendingAccountAction | null {
  const text = readKv(PENDING_ACTION_KEY);
  if (text === null) return null;
  setPendingAccountAction(null);
  const action = parse(text);
  return isPendingAction(action) ? action : null;
}

/** Where to go back to when adding an account is given up. */
export const addingAccountFrom = () => decodeSlot(readKv(ADDING_FROM_KEY));
export const noteAddingAccountFrom = (slot: SlotId) =>
  writeKv(ADDING_FROM_KEY, encodeSlot(slot));
export const clearAddingAccountFrom = () => writeKv(ADDING_FROM_KEY, '');

type AccountSlots = {
  accounts: SlotAccount[];
  alerts: Partial<Record<SlotId, number>>;
  /** Of all accounts but the active one. */
  otherAlerts: number;
};

function snapshot(): AccountSlots {
  const accounts = listAccounts();
  return {
    accounts,
    alerts: Object.fromEntries(
      accounts.map(({ slot }) => [slot, accountAlerts(slot)]),
    ),
    otherAlerts: otherAccountAlerts(),
  };
}

export const useAccountSlotsStore = create<AccountSlots>()(snapshot);

export function refreshAccountSlotsStore(): void {
  useAccountSlotsStore.setState(snapshot());
}
