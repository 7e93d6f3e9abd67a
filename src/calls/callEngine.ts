import { appState } from '../platform/appState';
import type { AppVisibility } from '../platform/appState.types';
import { callDevice } from '../platform/callDevice';
import { retryDelay } from '../utils/retryDelay';
import { isOfCall, nextDeadline, step } from './callMachine';
import { sayFailure, sayNotice } from './callNotices';
import { askForPush } from './callPushes';
import { recordEnd } from './callRecords';
import type { CallSignal, MediaSignal } from './callSignals';
import {
  type Call,
  type CallEvent,
  type CallState,
  type Deed,
  noCalls,
} from './callState';
import { useCallStore } from './callStore';
import { CallTrace } from './callTrace';
import {
  hideIncomingCall,
  ringingCall,
  showIncomingCall,
  tellOfMissedCall,
} from './incomingNotification';
import {
  createInvitation,
  findInvitation,
  isInvitationOpen,
  removeInvitation,
} from './invitations';
import type { CallMedia, CallMediaSettings } from './media/callMedia';
import { startRinging, stopRinging } from './ringTone';
import { showCall } from './showCall';
import { hearSignals, tellPhone } from './signalling';
import { noteMissedCalls, refuseInvitation } from './unheardCalls';

/** The phone's own ring ends as the application opens, and an answer may follow. */
const RING_AGAIN_MS = 800;
const LOOK_FOR_MS = 45_000;
const MOST_EARLY = 60;

type MakeMedia = (settings: CallMediaSettings) => CallMedia;

const store = useCallStore.getState;

const isInFront = () => appState.current() === 'active';

type Doing<Kind extends Deed['do']> = Extract<Deed, { do: Kind }>;
type CancelledCall = { conversationId: string; invitationId: string | null };

/** Does what the state of the calls asks for, and tells it what comes of it. */
export class CallEngine {
  private state: CallState | null = null;
  private currentMedia: CallMedia | null = null;
  private readonly trace = new CallTrace();
  private readonly events: CallEvent[] = [];
  private isWorking = false;
  private alarm: ReturnType<typeof setTimeout> | undefined;
  private stops: (() => void)[] = [];
  /** Addresses that overtook their invitation. */
  private early: (CallSignal & { kind: 'ice' })[] = [];
  /** What the person chose in a call that gave way to another. */
  private choices = { isMuted: false, isCameraOn: true };

  constructor(private readonly makeMedia: MakeMedia) {}

  start(userId: string): void {
    if (this.state) return;
    this.state = noCalls(userId);
    callDevice.setAppForeground(isInFront());
    const cancels = callDevice.addCallCancelListener((cancelled) =>
      this.hearCancel(cancelled),
    );
    this.stops = [
      hearSignals(userId, {
        hear: (signal) => this.hear(signal),
        onJoined: () => this.catchUp(),
      }),
      appState.onChange((visibility) => this.follow(visibility)),
      () => cancels.remove(),
    ];
    this.catchUp();
  }

  stop(): void {
    this.take({ type: 'hangUp' });
    this.stops.forEach((stop) => stop());
    this.state = null;
    clearTimeout(this.alarm);
  }

  get call(): Call | null {
    return this.state?.call ?? null;
  }

  get media(): CallMedia | null {
    return this.currentMedia;
  }

  /** One after the other: what is done for one event may bring the next. */
  take(event: CallEvent): void {
    this.events.push(event);
    if (this.isWorking) return;
    this.isWorking = true;
    for (let next = this.events.shift(); next; next = this.events.shift()) {
      if (!this.state) continue;
      const { state, deeds } = step(this.state, next, performance.now());
      this.state = state;
      for (const deed of deeds) this.tryTo(deed);
    }
    this.isWorking = false;
    this.setAlarm();
  }

  /** True when a call rings, or the one that is named. */
  async recover(callId: string | null, show: boolean): Promise<boolean> {
    const userId = this.state?.userId;
    if (userId && !this.call) {
      const invitation = await findInvitation(userId, callId).catch(() => null);
      if (invitation && this.state?.userId === userId && !this.call)
        this.take({ type: 'found', invitation, show });
    }
    const { call } = this;
    return call?.stage === 'ringing' && (callId ?? call.callId) === call.callId;
  }

  async recoverMissed(): Promise<number> {
    return this.state ? noteMissedCalls(this.state.userId) : 0;
  }

  /** One that the person knows from a notification, whether it rings here or not. */
  async declineUnheard(
    conversationId: string,
    invitationId: string | null,
  ): Promise<void> {
    hideIncomingCall();
    const { call } = this;
    const callId =
      invitationId ??
      (call?.peer.conversationId === conversationId ? call.callId : null);
    if (callId && call?.callId === callId)
      return this.take({ type: 'decline', callId });
    // Should it still reach this phone, it rings no more.
    if (callId) this.take({ type: 'signal', signal: { kind: 'end', callId } });
    await refuseInvitation(conversationId, callId);
  }

  private setAlarm(): void {
    clearTimeout(this.alarm);
    if (!this.state) return;
    const wait = nextDeadline(this.state) - performance.now();
    if (wait < Infinity)
      this.alarm = setTimeout(() => this.take({ type: 'time' }), wait);
  }

  /** What was said while nobody listened isn't said again. */
  private catchUp(): void {
    this.currentMedia?.checkLink();
    void this.recover(null, true);
    void this.recoverMissed();
  }

  private follow(visibility: AppVisibility): void {
    this.trace.mark(`app:${visibility}`);
    callDevice.setAppForeground(visibility === 'active');
    this.currentMedia?.checkLink();
    if (visibility !== 'active') return;
    this.catchUp();
    const { call } = this;
    if (call?.stage !== 'ringing') return;
    setTimeout(() => {
      const goesOn = !this.isOver(call) && this.call?.stage === 'ringing';
      if (goesOn && isInFront()) this.ringIncoming(call);
    }, RING_AGAIN_MS);
  }

  private hear(signal: CallSignal): void {
    const isEarly = !this.call || !isOfCall(this.call, signal);
    if (signal.kind === 'offer') void this.lookFor(signal.callId);
    else if (signal.kind === 'ice' && isEarly)
      this.early = [...this.early, signal].slice(-MOST_EARLY);
    else this.take({ type: 'signal', signal });
  }

  /** The phone's own service heard it first. */
  private hearCancel(cancelled: CancelledCall): void {
    const { call } = this;
    const isMeant =
      call?.stage === 'ringing' &&
      call.peer.conversationId === cancelled.conversationId;
    const callId = cancelled.invitationId ?? (isMeant ? call.callId : null);
    if (callId)
      this.take({ type: 'signal', signal: { kind: 'cancel', callId } });
  }

  /** Who calls, and whether they may, only the server can say. */
  private async lookFor(callId: string): Promise<void> {
    const userId = this.state?.userId;
    const until = performance.now() + LOOK_FOR_MS;
    for (let failures = 0; performance.now() < until; failures += 1) {
      if (!userId || this.state?.userId !== userId) return;
      try {
        const invitation = await findInvitation(userId, callId);
        if (invitation) this.take({ type: 'found', invitation, show: true });
        return;
      } catch {
        await new Promise((resolve) =>
          setTimeout(resolve, retryDelay(failures)),
        );
      }
    }
  }

  /** One that fails leaves the others their turn: a call must always end. */
  private tryTo(deed: Deed): void {
    try {
      this.act(deed);
    } catch (error) {
      console.warn(`[CallManager] Could not ${deed.do}:`, error);
    }
  }

  private act(deed: Deed): void {
    switch (deed.do) {
      case 'begin':
        return this.begin(deed.call);
      case 'place':
        return void this.place(deed.call);
      case 'announce':
        return void this.announce(deed.call);
      case 'answer':
        return void this.answer(deed.call, deed.sdp);
      case 'settle':
        return void this.settle(deed.call, deed.sdp);
      case 'talk':
        return this.talk(deed.call);
      case 'handOver':
        return void this.currentMedia?.handle(deed.signal);
      case 'show':
        return showCall({ replace: deed.replace });
      case 'ring':
        return deed.ring === 'incoming' && this.call
          ? this.ringIncoming(this.call)
          : void startRinging(deed.ring);
      case 'hush':
        stopRinging();
        return hideIncomingCall();
      case 'noteRinging':
        return store().patch({ isRingingRemotely: true });
      case 'look':
        return void this.look(deed.callId);
      case 'lookForOthers':
        return void this.recover(null, true);
      case 'withdraw':
        return void removeInvitation(deed.callId);
      case 'tell':
        return void this.tell(deed);
      case 'cancelPush':
        return askForPush('call_cancel', deed.call);
      case 'end':
        return this.end(deed);
      case 'say':
        return sayNotice(deed.notice, deed.name);
      case 'explain':
        return sayFailure(deed.call, deed.error);
    }
  }

  private begin(call: Call): void {
    const { callId, callType, isCaller, key, peer, stage } = call;
    this.trace.begin(call);
    if (isCaller) store().startCall({ callType, peer });
    else store().receiveIncoming({ callType, peer, callId });
    // Whoever gave way is neither heard nor seen who wasn't before.
    if (stage === 'answering') store().patch(this.choices);
    const media = this.makeMedia({
      peer,
      callType,
      isCaller,
      send: (signal) => this.send(key, signal),
      onConnected: () => {
        this.trace.mark('connected');
        store().setMediaConnected();
        this.take({ type: 'connected', key });
      },
      onDropped: () => this.take({ type: 'dropped', key }),
      trace: (mark) => this.trace.mark(mark),
    });
    this.currentMedia = media;
    media.prepare();
    for (const signal of this.early)
      if (isOfCall(call, signal)) void media.handle(signal);
    this.early = [];
  }

  private isOver = ({ key }: Call) => this.call?.key !== key;

  private async send(key: number, signal: MediaSignal): Promise<void> {
    const { call } = this;
    if (call?.key !== key || !call.callId) throw new Error('The call is over');
    await tellPhone(call.peer.userId, this.stamp(signal, call.callId));
  }

  private stamp = <Signal>(signal: Signal, callId: string) => ({
    ...signal,
    callId,
    from: this.state?.userId,
  });

  private async tell({ userId, callId, kind }: Doing<'tell'>): Promise<void> {
    // Whoever isn't reached hears nothing more of the call, and ends it.
    await tellPhone(userId, this.stamp({ kind }, callId)).catch(
      () => undefined,
    );
  }

  private async place(call: Call): Promise<void> {
    const { key } = call;
    const media = this.currentMedia;
    try {
      await media?.open();
      const offer = await media?.createOffer();
      if (!offer || this.isOver(call)) return;
      this.keepAlive(call);
      const callId = await createInvitation(call, offer);
      this.take({ type: 'invited', key, callId });
    } catch (error) {
      this.fail(call, error);
    }
  }

  private async announce(call: Call): Promise<void> {
    const { callId, peer } = call;
    if (callId === null) return;
    store().patch({ callId });
    askForPush('call', call);
    await tellPhone(peer.userId, this.stamp({ kind: 'offer' }, callId)).then(
      () => this.trace.mark('offer'),
      (error: unknown) => {
        // Their phone may still find the invitation.
        console.warn('[CallManager] Offer signal not sent:', error);
        this.trace.mark('offer:failed');
      },
    );
    if (!this.isOver(call)) this.currentMedia?.sendCandidates();
  }

  private async answer(call: Call, offer: string): Promise<void> {
    const { callId, key, peer } = call;
    const media = this.currentMedia;
    this.trace.mark('accept');
    store().patch({ isAnswering: true });
    if (callId === null) return;
    void this.look(callId);
    try {
      await media?.open();
      if (this.isOver(call)) return;
      this.keepAlive(call);
      const sdp = await media?.createAnswer(offer);
      if (!sdp || this.isOver(call)) return;
      await tellPhone(peer.userId, this.stamp({ kind: 'answer', sdp }, callId));
      this.take({ type: 'answered', key });
      if (!this.isOver(call)) media?.sendCandidates();
    } catch (error) {
      this.fail(call, error);
    }
  }

  private async settle(call: Call, answer: string): Promise<void> {
    const { key } = call;
    this.trace.mark('answer');
    try {
      // They have the offer, whether this phone heard so or not.
      this.currentMedia?.sendCandidates();
      await this.currentMedia?.takeAnswer(answer);
      this.take({ type: 'settled', key });
    } catch (error) {
      console.warn('[CallManager] Could not use the answer:', error);
      this.take({ type: 'unusable', key });
    }
  }

  private fail(call: Call, error: unknown): void {
    if (this.isOver(call)) return;
    console.warn('[CallManager] Could not make the call:', error);
    this.take({ type: 'failed', key: call.key, error });
  }

  private talk(call: Call): void {
    store().setActive();
    this.currentMedia?.begin();
    this.keepAlive(call);
  }

  private keepAlive({ peer }: Call): void {
    callDevice.setOngoingCall({
      conversationId: peer.conversationId,
      callerName: peer.displayName,
      isVideo: store().callType === 'video',
    });
  }

  private async look(callId: string): Promise<void> {
    const isOpen = await isInvitationOpen(callId).catch(() => true);
    if (!isOpen) this.take({ type: 'gone', callId });
  }

  private ringIncoming(call: Call): void {
    if (isInFront()) hideIncomingCall();
    else if (showIncomingCall(ringingCall(call))) return;
    void startRinging('incoming');
  }

  private end({ call, outcome, talkedMs }: Doing<'end'>): void {
    const { callType, isMuted, isCameraOn } = store();
    const { userId = '' } = this.state ?? {};
    const media = this.currentMedia;
    this.currentMedia = null;
    stopRinging();
    hideIncomingCall();
    callDevice.setOngoingCall(null);
    callDevice.setPipEnabled(false);
    callDevice.setShowOverLockScreen(false);
    media?.close();
    this.choices = {
      isMuted,
      isCameraOn: isCameraOn && callType === 'video',
    };
    // Another takes its place at once.
    if (outcome === null) return;

    const wasAnswered = call.stage === 'active';
    const { peer } = call;
    recordEnd(userId, call, { callType, outcome, talkedMs });
    if (outcome === 'missed' && !isInFront())
      tellOfMissedCall(ringingCall(call));
    store().patch({
      lastCall: wasAnswered ? { peer, callType, durationMs: talkedMs } : null,
    });
    store().reset();
  }
}
