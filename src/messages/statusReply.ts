/** An answer to somebody's status: a text whose first line names the status. */
export type StatusReply = {
  /** What the status showed, in a few words. */
  preview: string;
  statusId: string | null;
  kind: 'image' | 'video' | 'text';
  body: string;
};

const HEAD = '\u21a9\ufe0e Status ';
const SEPARATOR = '\u2063';
const STATUS_ID = /^[0-9a-f-]{36}$/i;

function kindOf(preview: string): StatusReply['kind'] {
  if (preview.startsWith('📷')) return 'image';
  return preview.startsWith('🎥') ? 'video' : 'text';
}

export function parseStatusReply(
  text: string | null | undefined,
): StatusReply | null {
  if (!text?.startsWith(HEAD)) return null;
  const [head = ''] = text.split('\n', 1);
  const [preview = '', id = ''] = head
    .slice(HEAD.length)
    .split(SEPARATOR)
    .map((piece) => piece.trim());
  return {
    preview,
    statusId: STATUS_ID.test(id) ? id : null,
    kind: kindOf(preview),
    body: text.slice(head.length + 1),
  };
}
