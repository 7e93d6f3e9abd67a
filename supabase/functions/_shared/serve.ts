const headers = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers':
    'authorization, apikey, content-type, x-client-info',
  'access-control-allow-methods': 'GET, POST, PUT',
};

/** A request that is turned down, with the text to show. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 400,
  ) {
    super(message);
  }
}

/** Answers each request with what the handler returns, as JSON. */
export function serve(handle: (request: Request) => Promise<object>): void {
  Deno.serve(async (request) => {
    if (request.method === 'OPTIONS') return new Response(null, { headers });
    try {
      return Response.json(await handle(request), { headers });
    } catch (error) {
      if (error instanceof Refusal)
        return Response.json(
          { error: error.message },
          { status: error.status, headers },
        );
      console.error(error);
      return Response.json(
        { error: 'Something went wrong. Please try again.' },
        { status: 500, headers },
      );
    }
  });
}
