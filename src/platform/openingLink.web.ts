import type { OpeningLink } from './openingLink.types';

/** A page has its address. */
export const openingLink: OpeningLink = { take: (given) => given };
