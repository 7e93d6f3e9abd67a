/** Browsers and Android quote there what they couldn't read. */
const UNREAD = /(Unexpected \w+|character \d+ of).*/s;
const WRONG_VALUE = /\bValue .* of type /s;
/** With spaces, as people name their files. */
const PATH = /\/(?:data|storage|sdcard)\/.*?(?=["')\n]|: |$)/g;
/** The scheme has an end, or a photo in text form would take minutes. */
const ADDRESS = /([a-z][\w+.-]{0,20}:\/\/[^\s/?#"')]*)[^\s"')]*/gi;
const QUOTED = /(: ?|near )?(?<!\w)(["'“«`])(.*?)(?:["'”»`](?!\w)|$)/gs;
const CODE_NAME = /^[\w$.]+$/;
const LONG_NUMBER = /\+?\d{8,}/g;

/**
 * A message without what people wrote, their files' names, their numbers and the
 * keys in addresses. The names of code stay.
 */
export const withoutWords = (message: string): string =>
  message
    .replace(UNREAD, '$1')
    .replace(WRONG_VALUE, 'Value … of type ')
    .replace(PATH, '/…')
    .replace(ADDRESS, '$1/…')
    .replace(QUOTED, (whole, before = '', quote: string, inside: string) =>
      before === '' && CODE_NAME.test(inside)
        ? whole
        : `${before}${quote}…${quote}`,
    )
    .replace(LONG_NUMBER, '…');

/** Of an object only what it is made of: its texts may be anybody's. */
function shapeOf(thrown: object): string {
  const { code, message } = thrown as { code?: unknown; message?: unknown };
  // The server's other fields can hold the row that it refused.
  if (code !== undefined && message !== undefined)
    return JSON.stringify({ code, message: withoutWords(String(message)) });
  return JSON.stringify(thrown, (_key, value: unknown) =>
    typeof value === 'string' ? '…' : value,
  );
}

/** What a thrown value says to the makers, without a word of the people. */
export function messageOf(thrown: unknown): string {
  if (thrown instanceof Error && thrown.name === 'SyntaxError')
    return thrown.name;
  if (thrown instanceof Error)
    return withoutWords(thrown.message) || thrown.name;
  if (typeof thrown === 'string') return withoutWords(thrown);
  if (typeof thrown === 'object' && thrown !== null) return shapeOf(thrown);
  return String(thrown);
}

const FRAME = /^ {4}at .*[)\d]$/;

/** Without the message with which many stacks begin. */
function framesOf({ message, stack = '' }: Error): string {
  const frames = stack.split('\n').filter((line) => FRAME.test(line));
  if (frames.length > 0) return frames.join('\n');
  // Other browsers write their frames in another way, and nothing above them.
  return message !== '' && stack.includes(message) ? '' : stack;
}

/** Where it came from, and of what: people are often told less than the makers need. */
export function traceOf(error: Error): string {
  const { cause } = error;
  if (cause === undefined) return framesOf(error);
  const before = cause instanceof Error ? traceOf(cause) : '';
  return `${framesOf(error)}\nCaused by: ${messageOf(cause)}\n${before}`;
}
