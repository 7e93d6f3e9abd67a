import { expect, test, vi } from 'vitest';

import { typingSignal } from './typingSignal';

test('the others hear at once that somebody begins or stops, and not of each letter', () => {
  const send = vi.fn();
  const write = typingSignal(send);
  for (const text of ['H', 'Hi', '', 'N', 'No', 'Now', '']) write(text);
  expect(send.mock.calls.flat()).toEqual(['typing', 'idle', 'typing', 'idle']);
});
