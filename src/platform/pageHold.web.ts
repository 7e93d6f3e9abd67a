const ask = (event: BeforeUnloadEvent) => event.preventDefault();

let holders = 0;

/** Until the returned function is called, a browser asks before it closes the page. */
export function holdPage(): () => void {
  if (holders === 0) window.addEventListener('beforeunload', ask);
  holders += 1;
  return () => {
    holders -= 1;
    if (holders === 0) window.removeEventListener('beforeunload', ask);
  };
}
