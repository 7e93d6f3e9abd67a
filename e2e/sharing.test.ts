import { expect, test } from 'vitest';

import { takePictures } from './cameraRoll';
import { drop, holdOver } from './drop';
import { picture } from './phone';
import { button, field } from './talk';
import { twoInChat } from './twoInChat';

test('what is dropped on the page goes into the chat that is chosen', async () => {
  const { amal, omar } = await twoInChat();
  const photos = (await takePictures(amal, 'yellow')).slice(0, 2);
  const into = async () => {
    await amal.getByText('Send to', { exact: true }).waitFor();
    await amal
      .getByRole('dialog')
      .getByRole('button', { name: /Omar Darwish/ })
      .click();
  };

  await field(amal).fill('Look at this');
  const letGo = await holdOver(amal, {
    files: [
      ...photos.map(({ name, mimeType, buffer }) => ({
        ...{ name, mimeType },
        content: buffer,
      })),
      { name: 'Plan.pdf', mimeType: 'application/pdf', content: 'Pages' },
    ],
    text: 'From the harbour',
  });
  await amal.getByText('Drop here to send').waitFor();
  await picture(amal, 'sharing-held');
  await letGo();
  await amal.getByText('Send to', { exact: true }).waitFor();
  await picture(amal, 'sharing-picker');
  await into();
  await button(amal, 'Send 2 items').waitFor();
  await picture(amal, 'sharing-preview');
  await button(amal, 'Send 2 items').click();
  await amal.getByText('Send "Plan.pdf"?').waitFor();
  await picture(amal, 'sharing-question');
  await button(amal, 'Send').click();
  await expect
    .poll(() => field(amal).inputValue())
    .toBe('Look at this\nFrom the harbour');
  await omar.getByTestId('chat-row').click();
  await omar.getByText('Plan.pdf').waitFor();

  await drop(amal, { text: 'Once more' });
  await into();
  await expect
    .poll(() => field(amal).inputValue())
    .toBe('Look at this\nFrom the harbour\nOnce more');
  await picture(amal, 'sharing-text');
});
