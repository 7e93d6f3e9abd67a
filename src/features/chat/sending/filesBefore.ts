import { within } from '../../../utils/within';

const LONGEST_WAIT_MS = 5_000;

/** Files that are just being kept on the phone, by their chat. */
const underWay = new Map<string, Promise<void>>();

/** Until the returned function is called, later messages of the chat wait. */
export function keepsFiles(conversationId: string): () => void {
  let end = () => undefined as void;
  const kept = new Promise<void>((resolve) => (end = resolve));
  underWay.set(conversationId, kept);
  return () => {
    if (underWay.get(conversationId) === kept) underWay.delete(conversationId);
    end();
  };
}

/**
 * What is sent after some photos stands after them, on the other phones too. For
 * a long video nothing waits to its end.
 */
export async function filesBefore(conversationId: string): Promise<void> {
  const kept = underWay.get(conversationId);
  if (kept) await within(LONGEST_WAIT_MS, kept);
}
