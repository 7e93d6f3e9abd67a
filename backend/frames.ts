import type { WebSocket } from 'ws';

import { readJson } from './json';

/** A message of the channel protocol, whichever way it was written. */
export type Frame = {
  joinRef: string | null;
  ref: string | null;
  topic: string;
  event: string;
  payload: unknown;
};

/** What one person says to all others of a channel. */
export type Broadcast = { event: string; payload: unknown };

const CLIENT_BROADCAST = 3;
const SERVER_BROADCAST = 4;
const JSON_PAYLOAD = 1;

/**
 * Version 2 writes texts as lists and broadcasts as bytes: kind, the lengths of
 * join reference, reference, topic, event and metadata, the kind of payload,
 * then all of them. Version 1 writes everything as objects.
 */
export function readFrame(data: Buffer, isBinary: boolean): Frame {
  if (!isBinary) {
    const content = readJson(data.toString()) as
      | [string | null, string | null, string, string, unknown]
      | (Omit<Frame, 'joinRef'> & { join_ref: string | null });
    if (!Array.isArray(content))
      return { ...content, joinRef: content.join_ref };
    const [joinRef, ref, topic, event, payload] = content;
    return { joinRef, ref, topic, event, payload };
  }
  if (data[0] !== CLIENT_BROADCAST) throw new Error('Unknown kind of frame');
  let start = 7;
  const [joinRef = '', ref = '', topic = '', event = ''] = [
    ...data.subarray(1, 6),
  ].map((length) => data.toString('utf8', start, (start += length)));
  const content = data.subarray(start);
  const payload: unknown =
    data[6] === JSON_PAYLOAD ? readJson(content.toString()) : content;
  return {
    joinRef: joinRef || null,
    ref: ref || null,
    topic,
    event: 'broadcast',
    payload: { event, payload } satisfies Broadcast,
  };
}

/** One client's connection, in the protocol version that it speaks. */
export class Connection {
  constructor(
    readonly socket: WebSocket,
    private readonly version1: boolean,
    readonly key: string | null,
  ) {}

  send({ joinRef, ref, topic, event, payload }: Frame): void {
    if (this.socket.readyState !== this.socket.OPEN) return;
    this.socket.send(
      JSON.stringify(
        this.version1
          ? { join_ref: joinRef, ref, topic, event, payload }
          : [joinRef, ref, topic, event, payload],
      ),
    );
  }

  broadcast(topic: string, { event, payload }: Broadcast): void {
    if (!(payload instanceof Uint8Array)) {
      const content = { type: 'broadcast', event, payload };
      this.send({
        joinRef: null,
        ref: null,
        topic,
        event: 'broadcast',
        payload: content,
      });
      return;
    }
    if (this.version1 || this.socket.readyState !== this.socket.OPEN) return;
    const [topicBytes, eventBytes] = [Buffer.from(topic), Buffer.from(event)];
    const lengths = [topicBytes.length, eventBytes.length, 0];
    const head = Buffer.from([SERVER_BROADCAST, ...lengths, 0]);
    this.socket.send(Buffer.concat([head, topicBytes, eventBytes, payload]));
  }
}
