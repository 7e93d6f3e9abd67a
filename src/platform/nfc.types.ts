/** The links by which others add the person: a short one, and one that says more. */
export type OfferedLinks = { short: string; full: string };

export interface Nfc {
  /** Whether the phone has it at all. */
  isSupported(): boolean;
  isOn(): boolean;
  openSettings(): void;
  /** What a phone that touches this one gets from now on. */
  offer(links: OfferedLinks): void;
  withdraw(): void;
  /** Reads phones that touch this one; asked for anew at each return to the front. */
  startListening(): void;
  /** One link may come several times. Returns the function that ends it. */
  onLink(listener: (link: string) => void): () => void;
}
