import { reportError } from '../services/crashReporter';
import { supabase } from '../services/supabase';
import type { Call } from './callState';

const MOST_MARKS = 48;
/** Nobody has expected to hear anything sooner. */
const SILENT_MS = 5_000;

/** What happened in a call and when: the makers hear of it when the call failed. */
export class CallTrace {
  private marks: string[] = [];
  private beganAt = 0;
  private wasCut = false;

  begin({ isCaller, callType }: Call): void {
    this.marks = [];
    this.wasCut = false;
    this.beganAt = performance.now();
    this.mark(`${isCaller ? 'out' : 'in'}-${callType}`);
  }

  mark(what: string): void {
    if (what === 'link:disconnected' || what === 'link:failed')
      this.wasCut = true;
    const seconds = (performance.now() - this.beganAt) / 1000;
    if (this.marks.length < MOST_MARKS)
      this.marks.push(`${what}+${seconds.toFixed(1)}`);
  }

  end(call: Call): void {
    if (call.stage !== 'active') return;
    const silentMs = performance.now() - call.since;
    if (call.connectedAt === null) {
      if (silentMs > SILENT_MS) this.report('live, no media', call);
    } else if (this.wasCut) this.report('link lost', call);
  }

  report(problem: string, { isCaller, callType }: Call): void {
    const direction = isCaller ? 'outgoing' : 'incoming';
    const socket = supabase.realtime.isConnected() ? 'open' : 'closed';
    reportError(
      `${problem} (${direction} ${callType}): ${this.marks.join(' ')} | socket=${socket}`,
      { where: 'call' },
    );
  }
}
