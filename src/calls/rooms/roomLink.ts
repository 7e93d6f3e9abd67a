import { rtc } from '../../platform/rtc';
import { requireUserId } from '../../services/signedInUser';
import type { MediaSignal } from '../callSignals';
import { CallLine } from '../media/callLine';
import type { OwnStreams } from '../media/ownStreams';
import {
  fingerprintOf,
  isSignedBy,
  signDescription,
} from '../media/privacyProof';
import {
  preferHardwareVideo,
  tuneVideoEncoding,
  videoSenderOf,
} from '../media/videoCodecs';
import type { RoomSignal } from './roomSignals';

/** For each of the others, so three times at once. */
const QUALITY = { maxBitrate: 1_200_000, maxFramerate: 24 };

/** A little more each time: a slow network needs longer, not more tries. */
const CONNECT_MS = 10_000;
/** It may have recovered long before. */
const LONGEST_CONNECT_MS = 30_000;
/** Many a lost connection comes back by itself. */
const PATIENCE_MS = 2_000;
/** The offer of a new connection is still on its way. */
const NEW_MS = 3_000;

type Settings = {
  userId: string;
  /** One of the two: otherwise their offers would cross. */
  makesOffers: boolean;
  isVideo: boolean;
  iceServers: RTCIceServer[];
  own: OwnStreams;
  /** False while nobody can be told anything. */
  isReachable: () => boolean;
  send: (signal: RoomSignal) => void;
  onLost: () => void;
  /** Something else is heard or seen of them, or nothing any more. */
  onChange: () => void;
};

/**
 * The connection to one of the others in a room. One that was lost or never came up
 * is made anew.
 */
export class RoomLink {
  stream: MediaStream | null = null;
  isLost = false;
  /** Null until there was a connection: it is only made with whom they sign as. */
  provedUserId: string | null = null;
  private line: CallLine | null = null;
  private openedAt = -Infinity;
  private tries = 0;
  private next: ReturnType<typeof setTimeout> | undefined;
  private heard: Promise<unknown> = Promise.resolve();
  private told: Promise<unknown> = Promise.resolve();
  private silence: () => void = () => undefined;
  private isClosed = false;

  constructor(private readonly settings: Settings) {
    this.connect();
  }

  /** One after the other, since each may change what the next one is about. */
  take(signal: RoomSignal): void {
    this.heard = this.heard
      .then(() => this.hear(signal))
      .catch((error: unknown) => {
        if (!this.isClosed)
          console.warn(`[rooms] Could not follow an ${signal.type}:`, error);
      });
  }

  get isConnected(): boolean {
    return this.line?.connection.connectionState === 'connected';
  }

  /** Signals arrive again. */
  look(): void {
    this.tries = 0;
    if (!this.isConnected) this.connect();
  }

  /** One that was opened just now. */
  async addCamera(camera: MediaStreamTrack): Promise<void> {
    const { own } = this.settings;
    if (!this.line || !own.devices) return;
    this.line.connection.addTrack(camera, own.devices);
    this.tuneVideo(this.line);
    // Without a first description, that one will tell of it.
    if (this.line.otherEnd !== null || this.settings.makesOffers)
      await this.line.offerAgain({ iceRestart: false });
  }

  async replaceCamera(camera: MediaStreamTrack): Promise<void> {
    if (this.line)
      await videoSenderOf(this.line.connection)?.replaceTrack(camera);
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.next);
    this.line?.close();
    this.silence();
    if (this.stream) rtc.release(this.stream);
  }

  private connect(): void {
    const { makesOffers, isReachable, send } = this.settings;
    clearTimeout(this.next);
    // Whoever comes back to the room looks by themselves.
    if (this.isClosed || !isReachable()) return;
    this.tries += 1;
    this.lookIfNotConnected();
    if (!makesOffers) return send({ type: 'ask' });
    // What a connection is told as it closes is never done, and would hold up the rest.
    this.heard = Promise.resolve();
    this.open()
      .offerAgain({ iceRestart: false })
      .catch(() => undefined); // It is tried again.
  }

  private lookIfNotConnected(): void {
    const wait = CONNECT_MS * Math.max(1, this.tries);
    this.lookLater(Math.min(wait, LONGEST_CONNECT_MS));
  }

  private lookLater(ms: number): void {
    clearTimeout(this.next);
    this.next = setTimeout(() => this.connect(), ms);
  }

  private open(): CallLine {
    const { makesOffers, iceServers, own, isVideo } = this.settings;
    this.line?.close();
    // Only the other one may have noticed so far.
    if (this.stream) this.noteLost();
    this.openedAt = performance.now();
    const line: CallLine = new CallLine({
      iceServers,
      isCaller: makesOffers,
      waitsForAddresses: false,
      send: (signal) => this.tell(line, signal),
      onState: (state) => {
        if (line === this.line) this.follow(state);
      },
      onTrack: (_track, stream) => {
        if (line === this.line) this.show(stream);
      },
    });
    this.line = line;
    for (const track of own.devices?.getTracks() ?? [])
      if (own.devices) line.connection.addTrack(track, own.devices);
    if (isVideo && makesOffers && !own.camera)
      line.connection.addTransceiver('video', { direction: 'recvonly' });
    if (isVideo) this.tuneVideo(line);
    return line;
  }

  private tuneVideo({ connection }: CallLine): void {
    preferHardwareVideo(connection);
    void tuneVideoEncoding(connection, QUALITY);
  }

  private follow(state: RTCPeerConnectionState): void {
    if (this.isClosed) return;
    if (state === 'connected') {
      this.tries = 0;
      clearTimeout(this.next);
      this.isLost = false;
      this.provedUserId = this.settings.userId;
      this.settings.onChange();
    } else if (state === 'disconnected') {
      this.lookLater(PATIENCE_MS);
      this.noteLost();
      this.settings.onLost();
    } else if (state === 'failed') this.lookLater(0);
  }

  private noteLost(): void {
    if (this.isLost) return;
    this.isLost = true;
    this.settings.onChange();
  }

  private show(stream: MediaStream): void {
    if (this.isClosed) return;
    if (this.stream !== stream) {
      this.silence();
      if (this.stream) rtc.release(this.stream);
      this.stream = stream;
      this.silence = rtc.playSound(stream);
    }
    this.settings.onChange();
  }

  private async hear(signal: RoomSignal): Promise<void> {
    if (this.isClosed) return;
    switch (signal.type) {
      case 'ice':
        return this.line?.takeCandidate(signal.candidate);
      case 'ask':
        if (!this.settings.makesOffers) return;
        if (performance.now() - this.openedAt > NEW_MS) this.connect();
        return;
      case 'offer':
        return this.hearOffer(signal.sdp);
      case 'answer': {
        const { line } = this;
        const offer = line?.connection.localDescription?.sdp;
        if (await this.isTheirs(signal.sdp, offer))
          await line?.takeReanswer(signal.sdp, signal.version);
      }
    }
  }

  private async hearOffer(sdp: string): Promise<void> {
    if (!(await this.isTheirs(sdp)) || this.isClosed) return;
    if (this.line && this.line.otherEnd === fingerprintOf(sdp))
      return this.line.takeReoffer(sdp);
    // Of a connection that this phone has replaced.
    if (this.settings.makesOffers) return;
    this.lookIfNotConnected();
    await this.open().takeReoffer(sdp);
  }

  private isTheirs(sdp: string, offer?: string): Promise<boolean> {
    return isSignedBy(this.settings.userId, sdp, {
      reader: requireUserId(),
      offer,
    });
  }

  /** In the order in which it was said, though signing takes a while. */
  private tell({ connection }: CallLine, signal: MediaSignal): Promise<void> {
    const reader = this.settings.userId;
    const offer = connection.remoteDescription?.sdp;
    const telling = this.told.then(async () => {
      if (signal.kind === 'ice')
        this.say({ type: 'ice', candidate: signal.candidate });
      if (signal.kind === 'reoffer')
        this.say({
          type: 'offer',
          sdp: await signDescription(signal.sdp, { reader }),
        });
      if (signal.kind === 'reanswer')
        this.say({
          type: 'answer',
          sdp: await signDescription(signal.sdp, { reader, offer }),
          version: signal.version,
        });
    });
    this.told = telling.catch(() => undefined);
    return telling;
  }

  private say(signal: RoomSignal): void {
    if (!this.isClosed) this.settings.send(signal);
  }
}
