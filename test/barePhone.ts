import type { RealtimeRow } from '../src/services/realtimeEvents';
import {
  isRush,
  pauseForOthers,
  pauseInRush,
  pauseUntilCalm,
} from '../src/services/rush';
import { retryDelay } from '../src/utils/retryDelay';
import WebSocketClient from 'ws';

import { done, newClient, type Person } from './people';
import { signIn } from './signIn';

/** As many chats as a phone shows, which it follows for typing. */
const IN_SIGHT = 8;
/** Phones tell of what they got and read together. */
const RECEIPTS_EVERY_MS = 5_000;

const TYPING_WITHIN_MS = 120_000;

type Frame = { topic: string; event: string; payload: Record<string, unknown> };

/**
 * What the server notices of a phone: its channels, catching up and receipts. It
 * keeps to the same times as the application; a thousand fit into one process.
 */
export class BarePhone {
  /** When each message was here, by its id; those caught up on, too. */
  readonly known = new Map<unknown, number>();
  sentAway = 0;
  isFlowing = false;
  private socket: WebSocketClient | null = null;
  private hasNetwork = true;
  private wasCutOff = false;
  private wasInRush = false;
  /** What can wait does so, after a refusal. */
  private letsOthersFirst = false;
  private tries = 0;
  private since = new Date().toISOString();
  private unread: RealtimeRow[] = [];
  private readonly timers = new Set<NodeJS.Timeout>();
  private readonly receipts = setInterval(
    () => void this.tellRead(),
    RECEIPTS_EVERY_MS,
  );

  private constructor(
    private readonly url: string,
    readonly id: string,
    private readonly token: string,
    private readonly client: Person['client'],
  ) {
    this.connect();
  }

  static async start(url: string): Promise<BarePhone> {
    const client = newClient(url);
    const id = await signIn(client, undefined, url);
    const { data } = await client.auth.getSession();
    return new BarePhone(url, id, data.session?.access_token ?? '', client);
  }

  /** It is told when the network comes back, and doesn't wait then. */
  setOnline(online: boolean): void {
    this.hasNetwork = online;
    if (online) this.connect();
    else this.socket?.terminate();
  }

  stop(): void {
    this.setOnline(false);
    clearInterval(this.receipts);
    this.timers.forEach(clearTimeout);
  }

  private later(ms: number, job: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      job();
    }, ms);
    this.timers.add(timer);
  }

  private connect(): void {
    if (!this.hasNetwork || this.socket) return;
    const address = this.url.replace('http', 'ws');
    // In the older version of the protocol, which has no bytes to take apart.
    const socket = new WebSocketClient(
      `${address}/realtime/v1/websocket?apikey=any&vsn=1.0.0`,
    );
    this.socket = socket;
    socket.on('open', () => {
      this.tries = 0;
      this.join(`inbox:${this.id}`);
      if (!this.letsOthersFirst) this.joinRest();
    });
    socket.on('message', (data: Buffer) =>
      this.hear(JSON.parse(data.toString()) as Frame),
    );
    socket.on('error', () => undefined);
    socket.on('close', () => {
      this.socket = null;
      this.isFlowing = false;
      this.wasCutOff = true;
      this.tries = Math.min(4, this.tries + 1);
      const wait = this.wasInRush ? pauseInRush() : retryDelay(this.tries);
      this.later(wait, () => this.connect());
    });
  }

  private joinRest(): void {
    this.join(`call:${this.id}`);
    this.join(`account:${this.id}`);
  }

  private join(name: string): void {
    const payload = {
      config: { private: true, broadcast: { replication_ready: true } },
      access_token: this.token,
    };
    const { socket } = this;
    if (socket?.readyState !== WebSocketClient.OPEN) return;
    const topic = `realtime:${name}`;
    const frame = {
      join_ref: name,
      ref: name,
      topic,
      event: 'phx_join',
      payload,
    };
    socket.send(JSON.stringify(frame));
  }

  private hear({ topic, event, payload }: Frame): void {
    const name = topic.replace('realtime:', '');
    const { response, status, message } = payload;
    const isInbox = name.startsWith('inbox:');
    const { reason } = (response ?? {}) as { reason?: string };
    if (event === 'phx_reply' && isRush(reason)) this.turnAway();
    if (event === 'system' && status === 'error' && isRush(message)) {
      this.sentAway += 1;
      if (isInbox) this.isFlowing = false;
      this.later(pauseInRush(), () => this.join(name));
    } else if (event === 'system' && isInbox) this.begin();
    if (event === 'broadcast' && payload.event === 'message_insert')
      this.take(payload.payload as RealtimeRow);
  }

  private turnAway(): void {
    this.wasInRush = true;
    if (this.letsOthersFirst) return;
    this.letsOthersFirst = true;
    this.later(pauseForOthers(), () => {
      this.letsOthersFirst = false;
      this.joinRest();
    });
  }

  private begin(): void {
    this.isFlowing = true;
    this.catchUp().catch(() => undefined); // The next connection does.
    // At its start it joined them little by little, which is long ago.
    if (!this.wasCutOff) return;
    const { socket } = this;
    for (let place = 0; place < IN_SIGHT; place += 1)
      this.later(
        this.wasInRush ? pauseUntilCalm() : Math.random() * TYPING_WITHIN_MS,
        () => {
          if (this.socket === socket) this.join(`typing ${place} ${this.id}`);
        },
      );
  }

  private async catchUp(): Promise<void> {
    const rows = await done(
      this.client.from('messages').select().gte('created_at', this.since),
    );
    for (const row of rows) this.take(row);
  }

  private take(row: RealtimeRow): void {
    if (this.known.has(row.id)) return;
    this.known.set(row.id, Date.now());
    this.since = String(row.created_at);
    this.unread.push(row);
  }

  private async tellRead(): Promise<void> {
    const rows = this.unread.splice(0);
    const [first] = rows;
    if (!first) return;
    const target_messages = rows.map(({ id }) => id);
    await this.client.rpc('mark_delivered_in_chats', { target_messages });
    const target_conversation = first.conversation_id;
    await this.client.rpc('mark_messages_read', {
      target_conversation,
      target_messages,
    });
  }
}
