/** Comes along with a notification, and back with whatever is pressed on it. */
type NotificationData = Record<string, unknown>;

/** One that stands in the tray. */
export type ShownNotification = {
  /** When it was shown, in milliseconds. */
  date: number;
  request: {
    identifier: string;
    content: {
      title: string | null;
      body: string | null;
      data?: NotificationData | null;
      categoryIdentifier?: string | null;
    };
  };
};

/** What somebody did with one. */
export type NotificationResponse = {
  /** The button, or `notifications.tapped`. */
  actionIdentifier: string;
  /** What was typed into it. */
  userText?: string;
  notification: ShownNotification;
};

export type NewNotification = {
  /** Takes the place of the one that is shown under the same. */
  identifier: string;
  title: string;
  body: string;
  data: NotificationData;
  /** Says how loud it is. */
  channel: string;
  /** Whatever its channel says. */
  silent?: boolean;
  /** Which buttons it has. */
  category?: string;
};

/** One that comes at its time. */
export type ScheduledNotification = NewNotification & { at: Date };

export type NotificationChannel = {
  name: string;
  importance: 'low' | 'high' | 'max';
  /** Milliseconds, pause and vibration in turn. */
  vibrationPattern: number[];
  /** `default`, a file of the application, or none. */
  sound: string | null;
  /** As loud as calls, not as messages. */
  rings?: boolean;
  lightColor?: string;
  showBadge?: boolean;
  bypassDnd?: boolean;
  /** Also on the lock screen. */
  shownInFull?: boolean;
};

export type NotificationButton = {
  identifier: string;
  title: string;
  opensApp: boolean;
  /** It opens a field to type in. */
  field?: { submit: string; placeholder: string };
};

/** How one appears while the application is in front. */
export type Presentation = {
  banner: boolean;
  list: boolean;
  sound: boolean;
  badge: boolean;
};

export interface Notifications {
  /** False where the system has none for this application. */
  isAvailable: boolean;
  /** The system refuses what comes when so many stand in the tray. */
  most: number;
  /** The action of a plain tap. */
  tapped: string;
  createChannelAsync(id: string, channel: NotificationChannel): Promise<void>;
  setButtonsAsync(
    category: string,
    buttons: NotificationButton[],
  ): Promise<void>;
  /** Asked about each that is posted while the application is in front. */
  setHandler(handler: (shown: ShownNotification) => Presentation): void;
  /** Ends when it stands in the tray. */
  postAsync(notification: NewNotification): Promise<void>;
  /**
   * Posts it at that time, also when the application is closed. A browser makes up
   * for it at the next opening. Takes the place of the one that waits under the same
   * identifier.
   */
  scheduleAsync(notification: NewNotification, at: Date): Promise<void>;
  /** Those that are still to come, the other accounts' included. */
  listScheduledAsync(): Promise<ScheduledNotification[]>;
  cancelScheduledAsync(identifier: string): Promise<void>;
  /** The whole tray, the other accounts' included. */
  listAsync(): Promise<ShownNotification[]>;
  dismissAsync(identifier: string): Promise<void>;
  /**
   * Taps and buttons that open the application, and others while it is in front,
   * which come to the task for pushes otherwise.
   */
  onResponse(listener: (response: NotificationResponse) => void): () => void;
  /** The newest tap that no listener got, once: the one that opened the screens. */
  takeLastResponse(): NotificationResponse | null;
}
