/** Stands in for the platform's push relay: keeps what it was told to send. */
export class PushRelay {
  private pushes: unknown[] = [];

  /** Takes one push or a list, and answers a ticket for each. */
  async send(request: Request): Promise<Response> {
    const body: unknown = await request.json();
    const ticket = () => ({ status: 'ok', id: crypto.randomUUID() });
    if (!Array.isArray(body)) {
      this.pushes.push(body);
      return Response.json({ data: ticket() });
    }
    this.pushes.push(...(body as unknown[]));
    return Response.json({ data: body.map(ticket) });
  }

  answer(request: Request): Response {
    if (request.method === 'DELETE') this.pushes = [];
    return Response.json(this.pushes);
  }
}
