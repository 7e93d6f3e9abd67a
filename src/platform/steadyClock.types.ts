/** For what somebody could cut short by setting the phone's clock. */
export interface SteadyClock {
  /** In milliseconds. Goes on while the phone sleeps, and begins anew when it restarts. */
  now(): number;
}
