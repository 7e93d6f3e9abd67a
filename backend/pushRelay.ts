import { randomBytes } from 'node:crypto';

type Push = { to?: unknown; data?: unknown; ttl?: number };

const isToken = (to: unknown) => /^ExponentPushToken\[.+\]$/.test(String(to));

/**
 * Stands in for the platform's push relay: keeps what it was told to send, and
 * hands it to the browsers that stand in for phones.
 */
export class PushRelay {
  private readonly pushes: Push[] = [];
  /** Until when each is worth delivering. */
  private readonly ends: number[] = [];
  private readonly listeners = new Set<() => void>();

  /** Takes one push or a list, and answers a ticket for each. */
  async send(request: Request): Promise<Response> {
    const body = (await request.json()) as Push | Push[];
    const list = [body].flat();
    // Like the real one: none of a list that has a wrong token in it.
    if (!list.every(({ to }) => isToken(to)))
      return Response.json(
        { errors: [{ code: 'VALIDATION_ERROR', message: '"to" is no token' }] },
        { status: 400 },
      );
    this.pushes.push(...list);
    this.ends.push(
      ...list.map(({ ttl = Infinity }) => Date.now() + ttl * 1000),
    );
    for (const tell of this.listeners) tell();
    const ticket = () => ({ status: 'ok', id: crypto.randomUUID() });
    return Response.json({
      data: Array.isArray(body) ? body.map(ticket) : ticket(),
    });
  }

  /** For the person at this machine, and for tests. */
  list(): Response {
    return Response.json(this.pushes);
  }

  /** A browser gets its token, or with that what is sent to it from now on. */
  answer(request: Request, url: URL): Response {
    const token = url.searchParams.get('token');
    const last = request.headers.get('last-event-id');
    if (token) return this.stream(token, last ?? url.searchParams.get('last'));
    const name = randomBytes(16).toString('base64url');
    return Response.json(`ExponentPushToken[${name}]`);
  }

  /** Whoever comes back says what came last, and gets the rest. */
  private stream(token: string, last: string | null): Response {
    const { pushes, ends, listeners } = this;
    let next = Math.min(Number(last || Infinity), pushes.length);
    let tell: () => void;
    const events = new ReadableStream<string>({
      start(page) {
        page.enqueue(`retry: 1000\nid: ${next}\nevent: ready\ndata:\n\n`);
        tell = () => {
          for (; next < pushes.length; next += 1)
            if (pushes[next]?.to === token && Date.now() < ends[next]!)
              page.enqueue(
                `id: ${next + 1}\ndata: ${JSON.stringify(pushes[next]?.data)}\n\n`,
              );
        };
        listeners.add(tell);
        tell();
      },
      cancel: () => void listeners.delete(tell),
    });
    return new Response(events.pipeThrough(new TextEncoderStream()), {
      headers: { 'content-type': 'text/event-stream' },
    });
  }
}
