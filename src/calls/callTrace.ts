import { reportError } from '../services/crashReporter';
import { supabase } from '../services/supabase';
import type { Call } from './callState';

const MOST_MARKS = 48;

/** What happened in a call and when, told only of calls that failed. */
export class CallTrace {
  private marks: string[] = [];
  private beganAt = 0;

  begin({ isCaller, callType }: Call): void {
    this.marks = [];
    this.beganAt = performance.now();
    this.mark(`${isCaller ? 'out' : 'in'}-${callType}`);
  }

  mark(what: string): void {
    const seconds = (performance.now() - this.beganAt) / 1000;
    if (this.marks.length < MOST_MARKS)
      this.marks.push(`${what}+${seconds.toFixed(1)}`);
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
