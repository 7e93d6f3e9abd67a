// The application as it is, and its doors for the test to try.
import '../../../index';

import { doors } from './doors';
import { showMessages } from './showMessages';

Object.assign(globalThis, {
  showMessages,
  /** As text, since the test has a world of its own. */
  tryDoors: async () => {
    const answered: Record<string, unknown> = {};
    const expected: Record<string, unknown> = {};
    for (const [name, { ask, answers }] of Object.entries(doors)) {
      expected[name] = answers ?? null;
      answered[name] = await Promise.resolve()
        .then(ask)
        .then(
          (answer) => (answers === undefined ? null : answer),
          (error) => `fails: ${error}`,
        );
    }
    return JSON.stringify({ answered, expected });
  },
});
