import type { StatusAuthor } from '../status';
import type { StatusFeed } from './feedStore';

export type FeedItem =
  | { kind: 'mine' }
  | { kind: 'header'; title: 'recentUpdates' | 'viewedUpdates' }
  | { kind: 'author'; author: StatusAuthor }
  /** In place of the authors. */
  | { kind: 'loading' | 'failed' | 'empty' };

/** The list from top to bottom: whoever has something new comes first. */
export function feedItems({ authors, state }: StatusFeed): FeedItem[] {
  const group = (
    title: 'recentUpdates' | 'viewedUpdates',
    people: StatusAuthor[],
  ): FeedItem[] =>
    people.length === 0
      ? []
      : [
          { kind: 'header', title },
          ...people.map((author) => ({ kind: 'author' as const, author })),
        ];
  return [
    { kind: 'mine' },
    ...group(
      'recentUpdates',
      authors.filter(({ unseen }) => unseen > 0),
    ),
    ...group(
      'viewedUpdates',
      authors.filter(({ unseen }) => unseen === 0),
    ),
    ...(authors.length === 0
      ? [{ kind: state === 'known' ? ('empty' as const) : state }]
      : []),
  ];
}

export function keyOfItem(item: FeedItem): string {
  if (item.kind === 'author') return `a:${item.author.authorId}`;
  return item.kind === 'header' ? `h:${item.title}` : item.kind;
}
