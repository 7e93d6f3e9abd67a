import { expect, test } from 'vitest';

import { eventTicketPayload, parseEventTicket } from './eventTickets';

const EVENT = '5f0c1c1e-0c3b-4a55-9d2e-0a1b2c3d4e5f';
const GUEST = '9A1B2C3D-0C3B-4A55-9D2E-0A1B2C3D4E5F';
const ticket = { eventId: EVENT, userId: GUEST };

test.each([
  [eventTicketPayload(EVENT, GUEST), ticket],
  [`https://example.com/event-ticket?U=${GUEST}&x=1&E=${EVENT}#top`, ticket],
  [eventTicketPayload(EVENT, GUEST.slice(1)), null],
  [`ovuwendral://add-contact?e=${EVENT}&u=${GUEST}`, null],
])('%s is read as %o', (text, read) =>
  expect(parseEventTicket(text)).toEqual(read),
);
