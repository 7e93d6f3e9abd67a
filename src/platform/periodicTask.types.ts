export interface PeriodicTask {
  /** While the script starts. One that fails is reported to the system. */
  define(name: string, task: () => Promise<void>): void;
  /** Once for good. Does nothing where the system allows none. */
  registerAsync(name: string, everyMinutes: number): Promise<void>;
}
