type Push = { to?: unknown };

const isToken = (to: unknown) => /^ExponentPushToken\[.+\]$/.test(String(to));

/** Stands in for the platform's push relay: keeps what it was told to send. */
export class PushRelay {
  private pushes: unknown[] = [];

  /** Takes one push or a list, and answers a ticket for each. */
  async send(request: Request): Promise<Response> {
    const body = (await request.json()) as Push | Push[];
    // Like the real one: none of a list that has a wrong token in it.
    if (![body].flat().every(({ to }) => isToken(to)))
      return Response.json(
        { errors: [{ code: 'VALIDATION_ERROR', message: '"to" is no token' }] },
        { status: 400 },
      );
    const ticket = () => ({ status: 'ok', id: crypto.randomUUID() });
    if (!Array.isArray(body)) {
      this.pushes.push(body);
      return Response.json({ data: ticket() });
    }
    this.pushes.push(...body);
    return Response.json({ data: body.map(ticket) });
  }

  answer(request: Request): Response {
    if (request.method === 'DELETE') this.pushes = [];
    return Response.json(this.pushes);
  }
}
