const REACH_MS = 3_000;

/** Where browsers that stand in for phones touch: each gets the others' links. */
export class NfcField {
  private readonly near = new Map<string, number>();

  async touch(request: Request): Promise<Response> {
    const now = performance.now();
    const own = await request.text();
    for (const [link, at] of this.near)
      if (now - at > REACH_MS) this.near.delete(link);
    const others = [...this.near.keys()].filter((link) => link !== own);
    this.near.set(own, now);
    return Response.json(others);
  }
}
