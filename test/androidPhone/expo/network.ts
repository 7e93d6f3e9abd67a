/*
 * Serves Expo's fetch with the fetch of the process it runs in. The script constructs a request
 * with a response object; `start` puts the real answer into that object, and the getters and body
 * readers take it from there. Until `start` has resolved, they give placeholders such as status
 * -1.
 */
import type { Asked } from '../asked';
import type { Answers } from './answers';

type NativeResponse = { answer?: Response };
type NativeRequest = { response: NativeResponse; stop: AbortController };
type Settings = {
  method: string;
  headers: [string, string][];
  redirect: RequestRedirect;
};

const RELAY = 'https://exp.host/';

/** Nobody is asked outside of this machine: the relay names a phone's address. */
function relayAnswer(body: ArrayBuffer | null): Response {
  // The body must be JSON: without one, the parse throws and `start` rejects. A token `abc` comes
  // back as `ExponentPushToken[abc]`.
  const { deviceToken } = JSON.parse(
    new TextDecoder().decode(body ?? undefined),
  );
  const expoPushToken = `ExponentPushToken[${deviceToken}]`;
  return Response.json({ data: { expoPushToken } });
}

/**
 * A body can be consumed once, so `text`, `arrayBuffer` and `startStreaming` exclude each other
 * for the same answer.
 */
const read = async ({ answer }: NativeResponse) => answer?.arrayBuffer();

/** What Expo's fetch is made of on Android. */
export const fetchModule = (asked: Asked): Answers => ({
  classes: {
    NativeResponse: {
      properties: {
        _rawHeaders: ({ answer }: NativeResponse) => [
          ...(answer?.headers ?? []),
        ],
        status: ({ answer }: NativeResponse) => answer?.status ?? -1,
        statusText: ({ answer }: NativeResponse) => answer?.statusText ?? '',
        url: ({ answer }: NativeResponse) => answer?.url ?? '',
        redirected: ({ answer }: NativeResponse) => answer?.redirected ?? false,
      },
      functions: {
        text: async ({ answer }: NativeResponse) => answer?.text(),
        arrayBuffer: read,
        // Nothing is streamed piece by piece: the whole body comes at once, or an empty array if
        // there is no answer.
        startStreaming: async (self: NativeResponse) =>
          new Uint8Array((await read(self)) ?? []),
      },
    },
    NativeRequest: {
      construct(self: NativeRequest, response: NativeResponse) {
        self.response = response;
        self.stop = new AbortController();
      },
      functions: {
        async start(
          { response, stop }: NativeRequest,
          url: string,
          { method, headers, redirect }: Settings,
          body: ArrayBuffer | null,
        ) {
          // Counted before the address is looked at, so relay requests and failing ones count too.
          asked.server += 1;
          if (url.startsWith(RELAY)) {
            response.answer = relayAnswer(body);
            return;
          }
          // If this rejects, through the network or `cancel`, `answer` stays unset and the status
          // remains -1.
          response.answer = await fetch(url, {
            method,
            headers: Array.from(headers, ([name, value]): [string, string] => [
              name,
              value,
            ]),
            redirect,
            body: body && new Uint8Array(body),
            signal: stop.signal,
          });
        },
        cancel: ({ stop }: NativeRequest) => stop.abort(),
      },
    },
  },
});
