import { expect, test } from 'vitest';

import { inviteText, parseInvite, parseYoutubeId } from './watchInvite';

const ID = 'a-B_c1d2E3f';

test.each([
  [` ${ID}\n`, ID],
  [`https://www.youtube.com/watch?v=${ID}&t=42s`, ID],
  [`look: HTTP://M.YouTube.com/watch?list=PL1&v=${ID} !`, ID],
  [`youtube.com/shorts/${ID}?feature=share`, ID],
  [`https://music.youtube.com/live/${ID}`, ID],
  [`https://youtu.be/${ID}4`, ID],
  [`https://www.youtube.com/watch?rev=${ID}`, null],
  [`https://notyoutube.com/watch?v=${ID}`, null],
  [ID.slice(1), null],
  [`${ID}4`, null],
  ['', null],
])('the video in %j', (text, videoId) => {
  expect(parseYoutubeId(text)).toBe(videoId);
});

test('only what begins like an invitation is one', () => {
  expect(parseInvite(inviteText(ID))).toBe(ID);
  expect(parseInvite(`🎬 Watch together: ${ID}`)).toBe(ID);
  expect(parseInvite(`🎬 watch together: ${ID}`)).toBe(null);
  expect(parseInvite(`https://youtu.be/${ID}`)).toBe(null);
  expect(parseInvite(null)).toBe(null);
});
