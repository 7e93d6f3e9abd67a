/** A reminder an hour before an event, and the ticket that its organiser scans. */
export type EventTicket = { eventId: string; userId: string };
export type CheckIn = {
  displayName: string;
  alreadyCheckedIn: boolean;
  eventTitle: string;
};

/** Takes the place of an earlier one. Never fails. */
export const scheduleEventReminder: (
  eventId: string,
  title: string,
  startsAt: string,
) => Promise<void> = async () => undefined;
export const cancelEventReminder: (
  eventId: string,
) => Promise<void> = async () => undefined;

export const eventTicketPayload = (eventId: string, userId: string): string =>
  `ovuwendral://event-ticket?e=${eventId}&u=${userId}`;
export const parseEventTicket: (text: string) => EventTicket | null = () =>
  null;
/** Its errors are to be shown. */
export const checkInAttendee: (
  eventId: string,
  userId: string,
) => Promise<CheckIn> = async () => {
  throw new Error('Ticket not valid.');
};
