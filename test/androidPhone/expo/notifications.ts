import { randomUUID } from 'node:crypto';
import { setTimeout as sleep } from 'node:timers/promises';

import { linkedSources } from '../androidSources';
import type { Native } from '../runtime';
import type { Answers } from './answers';

/** To a module's listeners in the script. */
type Emit = (module: string, event: string, value: object) => void;

type Content = {
  title: string;
  body: string;
  data: object;
  categoryIdentifier?: string;
  sound: boolean;
};
type Trigger = { type: string; channelId: string; timestamp?: number };
type Behavior = { shouldShowBanner: boolean; shouldShowList: boolean };

/** In this form Android hands a notification to the script: its data as text. */
type Shown = {
  date: number;
  request: {
    identifier: string;
    trigger: Trigger;
    content: Omit<Content, 'data' | 'sound'> & { dataString: string };
  };
};

type PressedButton = { actionIdentifier: string; userText?: string };

/** So long after its start, a script gets what has waited for it. */
const FLUSH_MS = 1_000;
const TAP = 'expo.modules.notifications.actions.DEFAULT';
const HANDS_MS = 5;
/** Android refuses an application's further ones. */
const MOST = 25;
/** It throws away quicker changes of what is there, but nothing new. */
const MOST_CHANGES_A_SECOND = 5;

/** As Android estimates how quickly an application posts, in seconds. */
function newPace() {
  let between = 1_000;
  let last: number | null = null;
  const next = (now: number) =>
    last === null ? between : 0.7 * between + 0.3 * (now - last);
  return {
    isQuick: () => 1 / next(performance.now() / 1_000) > MOST_CHANGES_A_SECOND,
    step() {
      const now = performance.now() / 1_000;
      between = next(now);
      last = now;
    },
  };
}

/** What the system keeps for an application, also while that is closed. */
export type NotificationSystem = {
  deviceToken: string;
  tray: Map<string, Shown>;
  pace: ReturnType<typeof newPace>;
  /** What waits for its time. */
  alarms: Map<string, Shown>;
  /** By their names in the settings. */
  channels: Map<string, string>;
  buttons: Map<string, { identifier: string }[]>;
  pushTasks: Set<string>;
  periodicTasks: Set<string>;
  /** How much later it is on the phone than here. */
  aheadMs: number;
};

export const newNotificationSystem = (): NotificationSystem => ({
  deviceToken: randomUUID(),
  tray: new Map(),
  pace: newPace(),
  alarms: new Map(),
  channels: new Map(),
  buttons: new Map(),
  pushTasks: new Set(),
  periodicTasks: new Set(),
  aheadMs: 0,
});

const isOver = ({ request }: Shown, { aheadMs }: NotificationSystem) =>
  (request.trigger.timestamp ?? 0) < Date.now() + aheadMs;

/**
 * The phone has restarted, and its owner unlocks it so much later: only now does
 * anything of the application run. Its own Kotlin comes first, then the package,
 * which forgets what is over.
 */
export function unlockAfter(
  lockedMs: number,
  system: NotificationSystem,
): void {
  system.aheadMs += lockedMs;
  system.tray.clear();
  for (const [identifier, shown] of system.alarms) {
    if (!isOver(shown, system)) continue;
    system.tray.set(identifier, shown);
    system.alarms.delete(identifier);
  }
}

/** Without this, whatever nobody in the script hears of is lost. */
const [receiver = ''] = await linkedSources(/\bNotificationReceiver\.kt$/);
const showsReminders = receiver.includes('fun onReceiveNotification(');

/** How the packages for notifications and tasks behave, as their Kotlin says. */
export function notifications(
  system: NotificationSystem,
  isInFront: () => boolean,
  emit: Emit,
) {
  const { tray, pace, alarms, channels, buttons, pushTasks, periodicTasks } =
    system;
  const asked = new Map<string, Shown>();
  const running = new Map<string, (result: unknown) => void>();
  let lastResponse: object | null = null;

  function show(shown: Shown): void {
    const { identifier } = shown.request;
    if (tray.has(identifier) ? pace.isQuick() : tray.size >= MOST) return;
    pace.step();
    tray.set(identifier, { ...shown, date: Date.now() + system.aheadMs });
  }

  /** Hands it from one part of the system to the next, as each does. */
  const later = (job: () => void) => void setTimeout(job, HANDS_MS);

  function schedule(
    identifier: string,
    { data, sound: _, ...content }: Content,
    trigger: Trigger,
  ): string {
    const dataString = JSON.stringify(data);
    const shown = {
      date: Date.now(),
      request: { identifier, trigger, content: { ...content, dataString } },
    };
    if (trigger.type !== 'date') later(() => receive(shown));
    // As after a start of the phone: what is over is forgotten.
    else if (isOver(shown, system)) alarms.delete(identifier);
    else alarms.set(identifier, shown);
    return identifier;
  }

  function receive(shown: Shown): void {
    const { identifier, trigger } = shown.request;
    const isReminder = trigger.type === 'date';
    if (!isInFront() || (isReminder && showsReminders)) return show(shown);
    asked.set(identifier, shown);
    const event = { id: identifier, notification: shown };
    emit('ExpoNotificationsHandlerModule', 'onHandleNotification', event);
  }

  function handle(identifier: string, behavior: Behavior): void {
    const shown = asked.get(identifier);
    asked.delete(identifier);
    if (shown && (behavior.shouldShowBanner || behavior.shouldShowList))
      later(() => show(shown));
  }

  const flushed = sleep(FLUSH_MS);

  /** Resolves when the script says that it is done, with what came of each. */
  const runTasks = async (names: Set<string>, data: object = {}) => {
    await flushed;
    const results: unknown[] = [];
    for (const taskName of names) {
      const result = await new Promise((resolve) => {
        const eventId = randomUUID();
        running.set(eventId, resolve);
        emit('ExpoTaskManager', 'TaskManager.executeTask', {
          data,
          error: null,
          executionInfo: { eventId, taskName },
        });
      });
      results.push(result);
    }
    return results;
  };

  const answers: Record<string, Answers> = {
    ExpoNotificationScheduler: {
      functions: {
        scheduleNotification: schedule as Native,
        getAllScheduledNotifications: () =>
          [...alarms.values()].map(({ request: { trigger, ...request } }) => ({
            ...request,
            trigger: {
              type: 'date',
              repeats: false,
              value: trigger.timestamp,
              channelId: trigger.channelId,
            },
          })),
        cancelScheduledNotification: (identifier: string) =>
          void alarms.delete(identifier),
      },
    },
    ExpoNotificationPresenter: {
      functions: {
        getPresentedNotifications: () => [...tray.values()],
        dismissNotification: (identifier: string) =>
          void tray.delete(identifier),
      },
    },
    ExpoNotificationsHandlerModule: {
      functions: { handleNotification: handle as Native },
    },
    ExpoNotificationChannelManager: {
      functions: {
        setNotificationChannel: (id: string, { name }: { name: string }) =>
          void channels.set(id, name),
      },
    },
    ExpoNotificationCategoriesModule: {
      functions: {
        setNotificationCategory: (
          category: string,
          actions: { identifier: string }[],
        ) => void buttons.set(category, actions),
      },
    },
    ExpoNotificationsEmitter: {
      functions: {
        getLastNotificationResponse: () => lastResponse,
        clearLastNotificationResponse: () => {
          lastResponse = null;
        },
      },
    },
    ExpoPushTokenManager: {
      functions: { getDevicePushToken: () => system.deviceToken },
    },
    NotificationsServerRegistrationModule: {
      functions: {
        getInstallationId: () => 'this-phone',
        getRegistrationInfo: () => null,
      },
    },
    ExpoBackgroundNotificationTasksModule: {
      functions: { registerTask: (name: string) => void pushTasks.add(name) },
    },
    ExpoBackgroundTask: {
      functions: {
        getStatus: () => 2,
        registerTask: (name: string) => void periodicTasks.add(name),
      },
    },
    ExpoTaskManager: {
      constants: { EVENT_NAME: 'TaskManager.executeTask' },
      functions: {
        isTaskRegistered: (name: string) => periodicTasks.has(name),
        notifyTaskFinished: (
          _: string,
          { eventId, result }: { eventId: string; result: unknown },
        ) => running.get(eventId)?.(result),
      },
    },
  };

  return {
    answers,
    /** In the form in which the relay's pushes come. */
    receivePush(record: object): Promise<unknown> {
      const body = JSON.stringify(record);
      const data = { body, dataString: body, experienceId: '@wendral/wendral' };
      return runTasks(pushTasks, { data, notification: null, ttl: 3_600 });
    },
    runPeriodicTasks: () => runTasks(periodicTasks),
    /** The time of some reminders has come. */
    ringDue(): void {
      for (const [identifier, shown] of alarms) {
        if (!isOver(shown, system)) continue;
        alarms.delete(identifier);
        receive(shown);
      }
    },
    /** The application's own Kotlin rings, and says so in this form. */
    declineCall(record: object): Promise<unknown> {
      const content = { dataString: JSON.stringify(record) };
      const notification = { request: { identifier: 'call:1', content } };
      const response = { actionIdentifier: 'call_decline', notification };
      return runTasks(pushTasks, response);
    },
    /** Somebody taps one, or presses a button on it. */
    async press(identifier: string, pressed?: PressedButton): Promise<void> {
      const notification = tray.get(identifier);
      if (!notification) throw new Error(`Nothing is shown as ${identifier}`);
      const response = { actionIdentifier: TAP, ...pressed, notification };
      lastResponse = response;
      emit(
        'ExpoNotificationsEmitter',
        'onDidReceiveNotificationResponse',
        response,
      );
      if (!pressed) tray.delete(identifier);
      else if (!isInFront()) await runTasks(pushTasks, response);
    },
  };
}
