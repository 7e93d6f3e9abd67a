import {
  ACTIVE_SLOT,
  addingAccountFrom,
  clearAccountAlerts,
  clearAddingAccountFrom,
  freeSlot,
  isSlotId,
  MAX_ACCOUNTS,
  noteAddingAccountFrom,
  otherAccounts,
  type PendingAccountAction,
  setPendingAccountAction,
  type SlotId,
  writeActiveSlot,
} from './accountSlots';
import { inACall } from './callActivity';
import { restartApp } from './restartApp';

export class CallInProgressError extends Error {
  constructor() {
    super('A call is in progress');
  }
}

export class PhoneFullError extends Error {
  constructor() {
    super(`Up to ${MAX_ACCOUNTS} accounts on one phone`);
  }
}

/** Ends in a restart; nothing after it runs in the old slot. */
export async function switchToSlot(
  slot: SlotId,
  action: PendingAccountAction | null = null,
): Promise<void> {
  if (!isSlotId(slot)) throw new Error(`Unknown account slot "${slot}"`);
  if (inACall()) throw new CallInProgressError();
  setPendingAccountAction(action);
  clearAccountAlerts(slot);
  writeActiveSlot(slot);
  await restartApp();
}

export async function beginAddingAccount(): Promise<void> {
  const slot = freeSlot();
  if (slot === null) throw new PhoneFullError();
  if (inACall()) throw new CallInProgressError();
  noteAddingAccountFrom(ACTIVE_SLOT);
  await switchToSlot(slot);
}

export async function cancelAddingAccount(): Promise<void> {
  const target = addingAccountFrom() ?? otherAccounts()[0]?.slot;
  clearAddingAccountFrom();
  if (target !== undefined) await switchToSlot(target);
}
