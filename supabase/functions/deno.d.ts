/** What functions use of the runtime that hosts them; all else is web standard. */
declare const Deno: {
  env: { get(name: string): string | undefined };
  serve(handler: (request: Request) => Promise<Response>): void;
};
