import type { HistoryEntry } from '../../media/historyBundle';
import { chunksOf } from '../../utils/chunksOf';
import { inSlices } from '../../utils/inSlices';
import { mediaKindOf, normalize, type ParsedChat } from './whatsAppExport';

const DATE = String.raw`(\d{1,4})[./-](\d{1,2})[./-](\d{1,4})[,،]?\s*`;
const TIME = String.raw`(\d{1,2})[:.](\d{2})(?:[:.](\d{2}))?\s*`;
const DAY_HALF = String.raw`([AaPp]\.?\s?[Mm]\.?|[صم])?`;
const HEADER = new RegExp(
  String.raw`^(?:\[${DATE}${TIME}${DAY_HALF}\]|${DATE}${TIME}${DAY_HALF}\s[-–])\s`,
);
const LONGEST_HEADER = 80;

const NAME_END =
  /:[\u061c\u200b-\u200f\u202a-\u202e\u2066-\u2069\ufeff]*[ \u00a0\u2009\u202f]/;
const LONGEST_NAME = 80;
/** With direction marks. */
const LONGEST_RAW_NAME = 200;

/** A notice quotes what somebody has named: no name ends within. */
const IN_QUOTES = /\s["“„«][^"”“»]+$/;

/** Of a line that names a file. */
const LONGEST_FILE_LINE = 600;

const isUnseen = (code: number) =>
  code === 0x061c ||
  (code >= 0x200b && code <= 0x200f) ||
  (code >= 0x202a && code <= 0x202e) ||
  (code >= 0x2066 && code <= 0x2069) ||
  code === 0xfeff;

/** Where the text goes on after so many letters of its normalised form. */
function placeAfter(letters: number, text: string): number {
  let at = 0;
  for (let left = letters; left > 0 && at < text.length; at++)
    if (!isUnseen(text.charCodeAt(at))) left--;
  return at;
}

const OPENING = ['\u202a', '\u202b', '\u2066', '\u2067', '\u2068'];
const CLOSING = ['\u202c', '\u2069'];

const lastOf = (marks: string[], text: string) =>
  Math.max(...marks.map((mark) => text.lastIndexOf(mark)));

/** Without blanks and direction marks at its ends; those within stay. */
function bare(text: string): string {
  // No regular expression: one takes for ever over a long run of blanks.
  const isEdge = (at: number) => {
    const code = text.charCodeAt(at);
    // Joiners shape the letter beside them.
    if (code === 0x200c || code === 0x200d) return false;
    return isUnseen(code) || text[at]!.trim() === '';
  };
  let start = 0;
  let end = text.length;
  while (start < end && isEdge(start)) start++;
  while (end > start && isEdge(end - 1)) end--;
  const kept = text.slice(start, end);
  const next = text[end];
  // It ends a direction that began within, and would go on in what follows.
  return next !== undefined &&
    CLOSING.includes(next) &&
    lastOf(OPENING, kept) > lastOf(CLOSING, kept)
    ? kept + next
    : kept;
}

type Header = {
  /** The same for all messages of an export. */
  shape: string;
  /** The three numbers of the date as they stand there. */
  date: [number, number, number];
  /** Since midnight. */
  seconds: number;
  rest: string;
};

function readHeader(line: string): Header | null {
  const head = line.slice(0, LONGEST_HEADER);
  // Most phones write it plainly, which spares the work.
  const found = HEADER.exec(head) ?? HEADER.exec(normalize(head));
  if (!found) return null;
  const [first, second, third, hour, minute, second60, half] =
    found[1] === undefined ? found.slice(8) : found.slice(1, 8);
  const isMorning = /^[Aaص]/.test(half ?? '');
  const isEvening = Boolean(half) && !isMorning;
  let hours = Number(hour);
  if (isMorning && hours === 12) hours = 0;
  if (isEvening && hours < 12) hours += 12;
  return {
    shape: found[0].replace(/\d{3,}/g, '#').replace(/[\d\s\p{L}]+/gu, ''),
    date: [Number(first), Number(second), Number(third)],
    seconds: (hours * 60 + Number(minute)) * 60 + Number(second60 ?? 0),
    rest: line.slice(placeAfter(found[0].length, line)),
  };
}

const EDITED = ['<This message was edited>', '<تم تعديل هذه الرسالة>'];

const ATTACHED = /^(\S.*\.[A-Za-z\d]{2,5}) \(([^()]{2,40})\)$/;
const ATTACHED_NOTES = ['file attached', 'الملف مرفق'];
const NAMED_BY_WHATSAPP = /^[A-Z]{3}-\d{8}-WA\d/;
const ATTACHED_IN_BRACKETS = /^(<[^<>:]{2,20}: )([^<>]+\.[A-Za-z\d]{2,5})>$/;

const PLACEHOLDERS = new Map<string, HistoryEntry['media']>([
  ['image omitted', 'photo'],
  ['video omitted', 'video'],
  ['audio omitted', 'voice'],
  ['sticker omitted', 'sticker'],
  ['gif omitted', 'gif'],
  ['document omitted', 'document'],
]);

/** "<Media omitted>" in any language, but no "<div>". */
const LEFT_OUT = /^<(?=.*[^!-~])[^<>]{2,40}>$/;

/** Spares nearly all messages a closer look. */
const mayBeMedia = (line: string) => /(omitted|[)>])$/i.test(line.slice(-7));

/**
 * The name of the file that a line stands for; null when it is none. `isMarked`:
 * it begins with a direction mark, as what nobody has typed.
 */
function fileNameIn(line: string, isMarked: boolean): string | null {
  const plain = normalize(line).trim();
  const [, name, note] = ATTACHED.exec(plain) ?? [];
  // Otherwise somebody may have written "example.com (the new one)".
  if (
    name &&
    note &&
    (isMarked || NAMED_BY_WHATSAPP.test(name) || ATTACHED_NOTES.includes(note))
  )
    return bare(line.slice(0, placeAfter(name.length, line)));
  const [, before, within] = ATTACHED_IN_BRACKETS.exec(plain) ?? [];
  if (!before || !within) return null;
  const start = placeAfter(before.length, line);
  const end = placeAfter(before.length + within.length, line);
  return bare(line.slice(start, end));
}

function readBody(
  full: string,
): Pick<HistoryEntry, 'text' | 'media' | 'fileName'> {
  let text = bare(full);
  // Nobody can send nothing: so stands what may be viewed only once.
  if (!text) return { text, media: 'media' };
  const marker = EDITED.find((words) => text.endsWith(words));
  if (marker) text = bare(text.slice(0, -marker.length));

  const lineEnd = text.indexOf('\n');
  const firstLine = lineEnd < 0 ? text : bare(text.slice(0, lineEnd));
  if (firstLine.length > LONGEST_FILE_LINE || !mayBeMedia(firstLine))
    return { text };

  const fileName = fileNameIn(firstLine, isUnseen(full.charCodeAt(0)));
  if (fileName)
    return {
      text: lineEnd < 0 ? '' : bare(text.slice(lineEnd)),
      media: mediaKindOf(normalize(fileName)),
      fileName,
    };
  const plain = lineEnd < 0 ? normalize(text) : '';
  const media =
    PLACEHOLDERS.get(plain.toLowerCase()) ??
    (LEFT_OUT.test(plain) ? 'media' : undefined);
  return media ? { text: '', media } : { text };
}

type DateOrder = (date: number[]) => [year: number, month: number, day: number];

const yearFirst: DateOrder = ([first, second, third]) => [
  first!,
  second!,
  third!,
];
const monthFirst: DateOrder = ([first, second, third]) => [
  third!,
  first!,
  second!,
];
const dayFirst: DateOrder = ([first, second, third]) => [
  third!,
  second!,
  first!,
];

/** Thai phones may count from 543 BC. No export goes back beyond 2009. */
function yearOf(written: number): number {
  const [year, thai] =
    written < 100 ? [2000 + written, 1957 + written] : [written, written - 543];
  return thai < 2009 ? year : thai;
}

type Stamp = Pick<Header, 'date' | 'seconds'>;

/** What lies beyond its range carries over: month 13 is January. */
function timeOf({ date, seconds }: Stamp, order: DateOrder): number {
  const [year, month, day] = order(date);
  return new Date(yearOf(year), month - 1, day, 0, 0, seconds).getTime();
}

const DAY_MS = 24 * 60 * 60 * 1000;

/** Whether time runs backwards or past today, by more than clocks are wrong. */
function runsAstray(stamps: Stamp[], order: DateOrder, now: number): boolean {
  let before = -Infinity;
  return stamps.some((stamp) => {
    const at = timeOf(stamp, order);
    const isAstray = at < before - DAY_MS || at > now + DAY_MS;
    before = at;
    return isAstray;
  });
}

function dateOrderOf(stamps: Stamp[], now: number): DateOrder {
  if (stamps.some(({ date }) => date[0] > 31)) return yearFirst;
  if (stamps.some(({ date }) => date[0] > 12)) return dayFirst;
  if (stamps.some(({ date }) => date[1] > 12)) return monthFirst;
  const days = stamps.filter(({ date }, index) =>
    date.some((part, place) => part !== stamps[index - 1]?.date[place]),
  );
  return runsAstray(days, dayFirst, now) && !runsAstray(days, monthFirst, now)
    ? monthFirst
    : dayFirst;
}

/** `pieces`: the text, cut anywhere. Null when it holds no message. */
export async function parseWhatsAppChat(
  pieces: AsyncIterable<string> | Iterable<string>,
  now = Date.now(),
): Promise<ParsedChat | null> {
  const authors: string[] = [];
  /** By names as they were written, and as they are recognised. */
  const indexes = new Map<string, number>();
  const messages: HistoryEntry[] = [];
  const stamps: Stamp[] = [];
  let shape: string | null = null;
  /** Of the message that is being read. */
  let lines: string[] = [];

  /** Null when it can be no name. */
  const authorOf = (written: string): number | null => {
    const known = indexes.get(written);
    if (known !== undefined) return known;
    const plain = normalize(written);
    const name = bare(written);
    if (plain.length > LONGEST_NAME || !name || IN_QUOTES.test(plain))
      return null;
    const index = indexes.get(plain.trim()) ?? authors.push(name) - 1;
    indexes.set(plain.trim(), index);
    indexes.set(written, index);
    return index;
  };

  const finish = () => {
    const [first] = lines;
    if (first === undefined) return;
    const full = lines.join('\n');
    const nameEnd = NAME_END.exec(first.slice(0, LONGEST_RAW_NAME));
    const author = nameEnd && authorOf(first.slice(0, nameEnd.index));
    messages.push(
      nameEnd && author !== null
        ? {
            author,
            at: NaN,
            ...readBody(full.slice(nameEnd.index + nameEnd[0].length)),
          }
        : { author: -1, at: NaN, text: bare(full) },
    );
  };

  const take = (text: string) => {
    for (const line of text.split(/\r\n|[\r\n]/)) {
      const header = readHeader(line);
      // People quote other exports, and programs write such lines, too.
      if (header && (shape ??= header.shape) === header.shape) {
        finish();
        stamps.push({ date: header.date, seconds: header.seconds });
        lines = [header.rest];
      } else if (stamps.length > 0) lines.push(line);
    }
  };

  let rest = '';
  for await (const piece of pieces) {
    rest += piece;
    // Looked through once, however long a line is.
    if (!/[\r\n]/.test(piece)) continue;
    // A line feed may follow the last carriage return.
    const end = Math.max(
      rest.lastIndexOf('\n'),
      rest.slice(0, -1).lastIndexOf('\r'),
    );
    if (end < 0) continue;
    take(rest.slice(0, rest.startsWith('\r\n', end - 1) ? end - 1 : end));
    rest = rest.slice(end + 1);
  }
  take(rest);
  finish();
  if (messages.length === 0) return null;

  const order = dateOrderOf(stamps, now);
  let before = -Infinity;
  let index = 0;
  for await (const some of inSlices(chunksOf(messages, 500)))
    for (const message of some) {
      message.at = Math.max(timeOf(stamps[index++]!, order), before + 1);
      before = message.at;
    }
  return { authors, messages };
}
