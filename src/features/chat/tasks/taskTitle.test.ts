import { expect, test } from 'vitest';

import { textMessage } from '../../../../test/textMessage';
import { ENCRYPTED_PLACEHOLDER } from '../../../crypto/placeholders';
import type { Message } from '../../../database/records';
import { taskTitle } from './taskTitle';

test.each<[string | null, Partial<Message>, title: string]>([
  ['Bring *two* chairs', {}, 'Bring two chairs'],
  ['#trip Book the _ferry_', {}, '#trip Book the ferry'],
  ['#trip', {}, '#trip'],
  [null, { messageType: 'image' }, '📷 Photo'],
  ['{"title":"Lunch"}', { messageType: 'event' }, 'Lunch'],
  [ENCRYPTED_PLACEHOLDER, {}, '🔒 Encrypted message'],
])('%j is a task called by what can be read', (content, changes, title) => {
  expect(taskTitle(textMessage(content, changes))).toBe(title);
});
