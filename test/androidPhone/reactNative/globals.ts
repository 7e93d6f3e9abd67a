import type { Call, Runtime } from '../runtime';
import { oldViewConfig } from '../screen/viewNames';

/** The highest of React Native's levels for what a script prints. */
const ERROR = 3;

/**
 * What React Native's C++ puts into the script's world before it runs. `call` is for
 * what the script has registered to be called.
 */
export function installGlobals({
  global,
  give,
  safely,
  faults,
  atEnd,
}: Runtime) {
  const timers = new Set<number>();
  /** Whose time has come in the background, where they stand still. */
  const due = new Map<number, () => void>();
  let standStill = false;
  function clearTimer(id: number): void {
    clearTimeout(id);
    due.delete(id);
  }
  atEnd.push(() => timers.forEach(clearTimer));

  /** Numbers, as on the phone: Node's own timers are objects. */
  const timer =
    (start: typeof setTimeout | typeof setInterval) =>
    (job: Call, ms?: number, ...values: unknown[]) => {
      const run = () => safely(() => job(...values));
      const come = () => (standStill ? void due.set(id, run) : run());
      const id = Number(start(come, ms ?? 0));
      timers.add(id);
      return id;
    };
  const setTimer = timer(setTimeout);

  const registered = new Map<string, () => Record<string, Call>>();
  Object.assign(global, {
    RN$Bridgeless: true,
    RN$handleException: () => false,
    RN$inExceptionHandler: () => false,
    RN$hasHandledFatalException: () => false,
    RN$notifyOfFatalException: () => undefined,
    RN$registerCallableModule: (name: string, find: () => never) =>
      registered.set(name, find),
    RN$LegacyInterop_UIManager_getConstants: () => ({}),
    RN$LegacyInterop_UIManager_getConstantsForViewManager: (name: string) =>
      give(oldViewConfig(name)),
    RN$LegacyInterop_UIManager_getDefaultEventTypes: () => ({}),
    __nativeComponentRegistry__hasComponent: () => true,
    nativePerformanceNow: () => performance.now(),
    nativeLoggingHook(message: string, level: number) {
      if (level === ERROR) faults.add(`console.error: ${message}`);
    },
    btoa,
    atob,
    setTimeout: setTimer,
    setInterval: timer(setInterval),
    clearTimeout: clearTimer,
    clearInterval: clearTimer,
    requestAnimationFrame: (job: Call) =>
      setTimer(() => job(performance.now()), 16),
    cancelAnimationFrame: clearTimer,
  });

  function letTimersRun(run: boolean): void {
    standStill = !run;
    for (const [id, job] of run ? due : []) {
      due.delete(id);
      job();
    }
  }

  function call(name: string, method: string, ...values: unknown[]): void {
    safely(() => {
      const module = registered.get(name)?.();
      module?.[method]?.(...values);
    });
  }

  return { call, letTimersRun };
}
