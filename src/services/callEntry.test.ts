import { expect, test } from 'vitest';

import { callEntryLabel, parseCallEntry } from './callEntry';

test.each([
  ['voice', 'completed', 65, 'Voice call · 1:05', 'Voice call · 1:05'],
  ['voice', 'completed', 0, 'Voice call · 0:00', 'Voice call · 0:00'],
  ['video', 'declined', 0, 'Video call · Declined', 'Missed video call'],
  ['voice', 'busy', 0, 'Voice call · Busy', 'Missed voice call'],
  ['voice', 'unheard of', 0, 'Voice call · No answer', 'Missed voice call'],
])(
  'a %s call, %s, reads for caller and called',
  (call_type, outcome, duration, forCaller, forCalled) => {
    const entry = parseCallEntry(
      JSON.stringify({ event: 'call', call_type, outcome, duration }),
    );
    expect(entry && callEntryLabel(entry, true)).toBe(forCaller);
    expect(entry && callEntryLabel(entry, false)).toBe(forCalled);
  },
);

test.each([
  null,
  'a "call" in a text',
  '{"event":"other","about":"call"}',
  '"call"',
])('%j is no call', (content) => expect(parseCallEntry(content)).toBeNull());
