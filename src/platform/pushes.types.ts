/** A raw push, or an answer that was typed into a notification. */
export type Delivery = { data?: unknown; error?: unknown };

/** What it doesn't wait for may never be done: the system ends the script. */
export type PushTask = (delivery: Delivery) => Promise<void>;

export interface Pushes {
  /** While the script starts: a push may have started it for this alone. */
  defineTask(name: string, task: PushTask): void;
  /** From now on every push runs the task, whether the application is open or not. */
  registerTaskAsync(name: string): Promise<void>;
  /** Where this phone gets its pushes; null where it gets none. */
  tokenAsync(): Promise<string | null>;
  onTokenChange(listener: () => void): () => void;
}
