import { buildInfo } from '../platform/buildInfo';
import { watchUncaughtErrors } from '../platform/uncaughtErrors';
import { updateService } from '../platform/updateService';
import { supabase } from './supabase';

const MAX_REPORTS = 15;
const MAX_LENGTH = { message: 1000, stack: 6000, screen: 200, version: 40 };

type ReportOptions = { where?: string; fatal?: boolean };

const reported = new Set<string>();
let screen = '';
let installed = false;

export function installCrashReporter(): void {
  if (installed) return;
  installed = true;
  watchUncaughtErrors(({ error, isFatal, from }) =>
    reportError(
      error,
      from === 'promise' ? { where: 'promise' } : { fatal: isFatal },
    ),
  );
}

export function setCurrentScreen(route: string): void {
  screen = route.slice(0, MAX_LENGTH.screen);
}

export const runningUpdateLabel = () =>
  updateService.runningUpdateId?.slice(0, 8) ?? 'built-in';

export function appVersion(): string {
  const { version, buildNumber } = buildInfo;
  const build = buildNumber === null ? '' : ` (${buildNumber})`;
  const label = `${version ?? '?'}${build} · ${runningUpdateLabel()}`;
  return label.slice(0, MAX_LENGTH.version);
}

function asError(thrown: unknown): Error {
  if (thrown instanceof Error) return thrown;
  if (typeof thrown === 'string') return new Error(thrown);
  if (typeof thrown === 'object' && thrown !== null) {
    const { code, message } = thrown as { code?: unknown; message?: unknown };
    // The server's other fields can hold the row that it refused.
    if (code !== undefined && message !== undefined)
      return new Error(JSON.stringify({ code, message }));
  }
  return new Error(JSON.stringify(thrown));
}

/** Tells the makers. Once for each message, and never in the caller's way. */
export function reportError(thrown: unknown, options: ReportOptions = {}) {
  try {
    const { where, fatal = false } = options;
    const error = asError(thrown);
    const message = `${where ? `[${where}] ` : ''}${error.message || String(error)}`;
    const entry = {
      message: message.slice(0, MAX_LENGTH.message),
      stack: (error.stack ?? '').slice(0, MAX_LENGTH.stack),
      screen,
      app_version: appVersion(),
      platform: buildInfo.system,
      fatal,
    };
    if (reported.has(entry.message) || reported.size >= MAX_REPORTS) return;
    reported.add(entry.message);
    send(entry).catch(() => undefined);
  } catch {
    // A report that can't be made is not worth another error.
  }
}

async function send(entry: Record<string, string | boolean>): Promise<void> {
  const { data } = await supabase.auth.getSession();
  const user_id = data.session?.user.id;
  if (user_id)
    await supabase.from('client_errors').insert({ user_id, ...entry });
}
