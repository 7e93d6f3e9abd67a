/** By then it is closed, or its person has chosen to stay. */
const DECIDED_MS = 5_000;

let holders = 0;
let isClosing = false;

function ask(event: BeforeUnloadEvent): void {
  event.preventDefault();
  isClosing = true;
}

/** Until the returned function is called, a browser asks before it closes the page. */
export function holdPage(): () => void {
  if (holders === 0) {
    isClosing = false;
    window.addEventListener('beforeunload', ask);
  }
  holders += 1;
  return () => {
    holders -= 1;
    if (holders === 0) window.removeEventListener('beforeunload', ask);
  };
}

/**
 * A page that closes breaks off its requests while its script still runs. What
 * waits here learns only of those that failed by themselves.
 */
export async function untilPageStays(): Promise<void> {
  if (!isClosing) return;
  await new Promise((resolve) => setTimeout(resolve, DECIDED_MS));
  isClosing = false;
}
