import { expect, test } from 'vitest';

import { newPhone } from '../../../test/phone';

test('makes what the server says safe to show', async () => {
  const phone = newPhone('rana');
  const asked: unknown[] = [];
  let body: unknown;
  phone.setFate((url, init) => {
    asked.push([new URL(url).pathname.split('/').at(-1), init?.body]);
    return Response.json(body, {
      status: body !== null && 'code' in Object(body) ? 400 : 200,
    });
  });
  const app = await phone.start(() => import('./administration'));

  body = null;
  expect(await app.listOpenReports()).toEqual([]);
  expect(await app.listRecentErrors()).toEqual([]);
  expect(await app.getCallQuality()).toEqual({
    calls: 0,
    videoCalls: 0,
    avgRating: null,
    ratings: 0,
    poorCalls: 0,
    avgRttMs: null,
    avgLossPct: null,
    freezeCalls: 0,
    relayedCalls: 0,
    recent: [],
  });
  expect(asked).toEqual([
    ['admin_list_reports', '{}'],
    ['admin_list_errors', '{"max_rows":100}'],
    ['admin_call_quality', '{"period_days":7}'],
  ]);

  body = [{ target_report_count: '3' }, {}];
  expect(await app.listOpenReports()).toMatchObject([
    { targetReportCount: 3 },
    { targetReportCount: 0 },
  ]);
  body = { calls: '2', recent: [{ avg_rtt_ms: '', issues: 'echo' }] };
  expect(await app.getCallQuality()).toMatchObject({
    calls: 2,
    recent: [{ avgRttMs: null, avgLossPct: 0, issues: [], relayed: false }],
  });
  body = { code: 'P0001', message: 'Only administrators may do this.' };
  await expect(app.banUser('1')).rejects.toThrow(
    'Only administrators may do this.',
  );
});
