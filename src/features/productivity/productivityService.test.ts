import { expect, test } from 'vitest';

import { twoInChat } from '../../../test/chatPhone';

const { amal, omar, chat } = await twoInChat({
  with: () => [import('./productivityService'), import('./businessProfile')],
});

const KINDS = ['poll', 'event', 'checklist', 'game'];

/** What the messages of a chat show, as this phone can read it. */
const cards = async (phone: typeof amal) =>
  (await phone.read(chat))
    .filter(({ messageType }) => KINDS.includes(messageType))
    .map(({ messageType, content }) => [
      messageType,
      content?.startsWith('{') && JSON.parse(content),
    ]);

test('what is asked for again after a lost answer is there once, for everybody', async () => {
  const { app } = amal;
  const make = [
    () =>
      app.createPoll({
        conversationId: chat,
        question: ' Where? ',
        options: [' Sea ', '', 'City'],
      }),
    () =>
      app.createEvent({
        conversationId: chat,
        title: 'Dinner',
        startsAt: '2027-10-05T18:30:00+02:00',
        description: '  ',
        location: 'Harbour',
      }),
    () => app.createChecklist(chat, 'Groceries', ['Milk']),
    () => app.createTttGame(chat),
  ];
  const made: string[] = [];
  for (const create of make) {
    amal.setFate((url) =>
      url.includes('/rpc/create_') ? 'loses its answer' : 'arrives',
    );
    await expect(create()).rejects.toThrow(/server/);
    amal.setFate(() => 'arrives');
    made.push(await create());
  }
  const [poll = '', event = '', list = '', game = ''] = made;

  const sea = { id: expect.any(String), label: 'Sea' };
  const city = { id: expect.any(String), label: 'City' };
  await expect
    .poll(() => cards(omar))
    .toEqual([
      [
        'poll',
        {
          pollId: poll,
          question: 'Where?',
          options: [sea, city],
          allowsMultiple: false,
        },
      ],
      [
        'event',
        {
          eventId: event,
          title: 'Dinner',
          description: null,
          startsAt: '2027-10-05T16:30:00.000Z',
          endsAt: null,
          location: 'Harbour',
        },
      ],
      ['checklist', { checklistId: list, title: 'Groceries' }],
      ['game', { gameId: game, game: 'tic-tac-toe' }],
    ]);

  const { options } = await omar.app.getPollResult(poll);
  for (const { id } of options) await omar.app.voteInPoll(poll, id);
  expect(await app.getPollResult(poll)).toMatchObject({
    totalVotes: 1,
    options: [{ votes: 0 }, { votes: 1, selectedByMe: false }],
  });
  await omar.app.respondToEvent(event, 'going');
  expect(await app.getEventResult(event)).toMatchObject({
    myResponse: null,
    responses: { going: 1, maybe: 0, declined: 0 },
  });
  const bread = crypto.randomUUID();
  await omar.app.addChecklistItem(list, bread, ' Bread ');
  await omar.app.setChecklistItem(bread, true);
  expect((await app.getChecklist(list)).items).toMatchObject([
    { label: 'Milk', done: false, doneBy: null },
    { label: 'Bread', done: true, doneBy: omar.userId },
  ]);
  await app.playTttMove(game, 5);
  expect(await omar.app.getTttGame(game)).toMatchObject({
    board: [...'....X....'],
    nextTurn: 'O',
    oPlayer: null,
  });
  await expect(app.playTttMove(game, 1)).rejects.toThrow();
  await expect(app.getPollResult(event)).rejects.toThrow(
    'Poll is unavailable.',
  );
});

test('a business profile comes back as it was saved', async () => {
  const { getMyBusinessProfile, saveMyBusinessProfile } = amal.app;
  expect(await getMyBusinessProfile()).toBeNull();
  const profile = {
    category: 'Bakery',
    description: 'Bread',
    address: '',
    website: '',
    welcomeMessage: '',
    awayMessage: '',
  };
  await saveMyBusinessProfile({ ...profile, address: '  ' });
  await expect(
    saveMyBusinessProfile({ ...profile, category: ' ' }),
  ).rejects.toThrow('Enter a business category.');
  expect(await getMyBusinessProfile()).toEqual({
    ...profile,
    verifiedAt: null,
  });
});
