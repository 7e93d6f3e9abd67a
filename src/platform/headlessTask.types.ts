/**
 * Work for which the phone may start the script without a screen, and for which it
 * keeps the script running until it is done.
 */
export type RegisterHeadlessTask = (
  name: string,
  task: () => Promise<void>,
) => void;
