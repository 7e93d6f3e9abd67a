import { test } from 'vitest';

import { calls } from '../../src/i18n/ar/calls';
import { conversation } from '../../src/i18n/ar/conversation';
import { general } from '../../src/i18n/ar/general';
import { picture } from '../phone';
import { button, seen } from '../talk';
import { callByVoice, twoCallers } from './callers';

const { call } = calls;
const { tabs } = general;
const { conversation: chat } = conversation;

test('whoever cannot talk says why, in their own language', async () => {
  const { amal, omar } = await twoCallers({
    size: { width: 1100, height: 700 },
  });
  await omar.evaluate(() => localStorage.setItem('secure:ovu_language', 'ar'));
  await omar.reload();

  await callByVoice(amal);
  await omar.getByText('Amal Haddad').waitFor();
  await picture(omar, 'incoming-call');
  await button(omar, call.declineWithMessage).click();
  await omar.getByText(call.quickOnWay).click();
  await seen(amal.getByText(call.quickOnWay)).first().waitFor();

  // While the choice is open it rings on, and what was begun can be said later.
  await omar.getByRole('tab', { name: tabs.calls }).click();
  await callByVoice(amal);
  await button(omar, call.declineWithMessage).click();
  await amal.getByText('Ringing…').waitFor();
  await amal.getByTestId('call-end').click();
  await button(omar, call.accept).waitFor({ state: 'detached' });
  await omar.getByText(call.writeOwn).click();
  await seen(omar.getByLabel(chat.composerPlaceholder)).waitFor();
  await omar.goBack();
  await seen(omar.getByTestId('call-row')).first().waitFor();
});
