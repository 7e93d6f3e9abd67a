export type PageNameProps = {
  /** Browsers keep it in their history: never the name of a person or chat. */
  title: string | undefined;
  /** What a screen reader says in its place. */
  said?: string;
};

/** What the page is called while the screen around this is in front. */
export function PageName(_props: PageNameProps): null {
  // A phone has no page, and tells of a new screen itself.
  return null;
}
