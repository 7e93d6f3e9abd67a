import { buildInfo } from '../platform/buildInfo';
import { keyValueStore } from '../platform/keyValueStore';
import { watchUncaughtErrors } from '../platform/uncaughtErrors';
import { updateService } from '../platform/updateService';
import { shared } from '../utils/shared';
import { accountInSlot, ACTIVE_SLOT, scopedKey } from './accountSlots';
import { messageOf, traceOf } from './reportText';
import { isAfterError, noteErrorEnd } from './restartApp';
import { signedInUserId } from './signedInUser';
import { supabase } from './supabase';

const MAX_REPORTS = 15;
const MAX_LENGTH = { message: 1000, stack: 6000, screen: 200, version: 40 };

/** Of different errors, since one may end each start. */
const MAX_KEPT = 3;

type ReportOptions = { where?: string; fatal?: boolean };
type Entry = {
  message: string;
  stack: string;
  screen: string;
  app_version: string;
  platform: string;
  fatal: boolean;
};
type Kept = { userId: string; entry: Entry };

const reported = new Set<string>();
let screen = '';
let installed = false;

export function installCrashReporter(): void {
  if (installed) return;
  installed = true;
  watchUncaughtErrors(({ error, isFatal, from }) => {
    if (isFatal) keepForNextStart(error);
    else reportError(error, from === 'promise' ? { where: 'promise' } : {});
  });
  // At once: the same error may end this start, too.
  if (isAfterError) sendKeptReports();
}

export function setCurrentScreen(route: string): void {
  screen = route.slice(0, MAX_LENGTH.screen);
}

export const currentScreen = () => screen;

/** As people and reports name an update. */
export const shortUpdateId = (id: string) => id.slice(0, 8);

export const runningUpdateLabel = () => {
  const { runningUpdateId: id } = updateService;
  return id ? shortUpdateId(id) : 'built-in';
};

export function appVersion(): string {
  const { version, buildNumber } = buildInfo;
  const build = buildNumber === null ? '' : ` (${buildNumber})`;
  const label = `${version ?? '?'}${build} · ${runningUpdateLabel()}`;
  return label.slice(0, MAX_LENGTH.version);
}

/** Tells the makers. Once for each message, and never in the caller's way. */
export function reportError(thrown: unknown, options: ReportOptions = {}) {
  try {
    const entry = newEntry(thrown, options);
    if (reported.has(entry.message) || reported.size >= MAX_REPORTS) return;
    reported.add(entry.message);
    send(entry).catch(() => undefined);
  } catch {
    // A report that can't be made is not worth another error.
  }
}

function newEntry(
  thrown: unknown,
  { where, fatal = false }: ReportOptions,
): Entry {
  const text = messageOf(thrown);
  const error = thrown instanceof Error ? thrown : new Error(text);
  const message = `${where ? `[${where}] ` : ''}${text}`;
  return {
    message: message.slice(0, MAX_LENGTH.message),
    stack: traceOf(error).slice(0, MAX_LENGTH.stack),
    screen,
    app_version: appVersion(),
    platform: buildInfo.system,
    fatal,
  };
}

/** Whether it has arrived. */
async function send(entry: Entry, ownerId?: string): Promise<boolean> {
  const { data } = await supabase.auth.getSession();
  const user_id = data.session?.user.id;
  if (!user_id || (ownerId && ownerId !== user_id)) return false;
  const { error } = await supabase
    .from('client_errors')
    .insert({ user_id, ...entry });
  return !error;
}

const keptKey = scopedKey('ovu_last_errors');

function readKept(): Kept[] {
  try {
    return JSON.parse(keyValueStore.getItem(keptKey) ?? '[]') as Kept[];
  } catch {
    return [];
  }
}

function writeKept(kept: Kept[]): void {
  if (kept.length === 0) keyValueStore.removeItem(keptKey);
  else keyValueStore.setItem(keptKey, JSON.stringify(kept));
}

const keptBeside = ({ message }: Entry): Kept[] =>
  readKept().filter(({ entry }) => entry.message !== message);

/** Android ends the process before a request has left: the next start sends it. */
function keepForNextStart(thrown: unknown): void {
  noteErrorEnd();
  try {
    // Early in a start nobody is signed in yet.
    const userId = signedInUserId() ?? accountInSlot(ACTIVE_SLOT)?.userId;
    if (!userId) return;
    const entry = newEntry(thrown, { fatal: true });
    writeKept([...keptBeside(entry), { userId, entry }].slice(-MAX_KEPT));
  } catch {
    // Nothing may come before the system's own handling.
  }
}

async function sendKept(): Promise<void> {
  for (const { userId, entry } of readKept())
    if (await send(entry, userId)) writeKept(keptBeside(entry));
}

const once = shared<void>();

/** Of errors that ended the application while this account was signed in. */
export function sendKeptReports(): void {
  once('kept', sendKept).catch(() => undefined); // They wait for the next start.
}
