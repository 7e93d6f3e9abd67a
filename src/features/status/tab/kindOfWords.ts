/** One sign alone is shown as large as an emoji, unless it is a plain letter. */
export const kindOfWords = (content: string): 'emoji' | 'text' =>
  /^[^\w\s]$/u.test(content) ? 'emoji' : 'text';
