/** The system remembers tasks by name, also those of an older application. */
export const PUSH_TASK = 'ovu-notification-quick-reply';
export const BACKGROUND_SEND_TASK = 'ovu-background-send';
