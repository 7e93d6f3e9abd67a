import type { SharedContentSource } from './sharedContent.types';
import { sharedFile } from './sharedFile.web';

type Dropped = { text: string | null; files: File[]; isPasted?: boolean };

let waiting: Dropped | null = null;
const whenDropped = new Set<() => void>();

/** The page's own pictures, links and words are moved within it. */
let isOwn = false;
const endOwn = () => void (isOwn = false);

/** A field takes words by itself, but would leave the page for a file. */
function takes({ dataTransfer, target }: DragEvent): boolean {
  if (isOwn || !dataTransfer) return false;
  const { types } = dataTransfer;
  if (types.includes('Files')) return true;
  const isField =
    target instanceof Element && target.matches('input, textarea');
  return (
    !isField &&
    (types.includes('text/plain') || types.includes('text/uri-list'))
  );
}

function contentOf(data: DataTransfer): Dropped {
  const files = [...data.items].flatMap((item) =>
    // Nothing in a folder could be read by its name.
    item.kind === 'file' && !item.webkitGetAsEntry()?.isDirectory
      ? (item.getAsFile() ?? [])
      : [],
  );
  const address = data.getData('text/uri-list');
  // A picture of another page brings its address along.
  const isPicture = files.length > 0 && address !== '';
  const text = isPicture ? '' : data.getData('text/plain') || address;
  return { text: text || null, files };
}

function offer(content: Dropped): void {
  waiting = content;
  for (const listener of whenDropped) listener();
}

// From the first moment on: the browser would open a dropped file in place of the
// application.
window.addEventListener('dragstart', () => {
  isOwn = true;
  // What was dragged may be gone by the end. Until then nothing else moves.
  window.addEventListener('pointermove', endOwn, { once: true });
});
window.addEventListener('dragend', endOwn);
for (const name of ['dragenter', 'dragover'] as const)
  window.addEventListener(name, (event) => {
    if (!takes(event)) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy';
  });
window.addEventListener('drop', (event) => {
  if (!takes(event) || !event.dataTransfer) return;
  event.preventDefault();
  offer(contentOf(event.dataTransfer));
});
// Words go where the keyboard writes; nothing there would take a picture.
window.addEventListener('paste', (event) => {
  const data = event.clipboardData;
  if (!data?.types.includes('Files') || data.types.includes('text/plain'))
    return;
  event.preventDefault();
  offer({ ...contentOf(data), isPasted: true });
});

/** What is dropped on the page or pasted into it. */
export const sharedContent: SharedContentSource = {
  async takeAsync() {
    const taken = waiting;
    waiting = null;
    return (
      taken && {
        text: taken.text,
        subject: null,
        files: taken.files.map(sharedFile),
        blocked: 0,
        isPasted: taken.isPasted,
      }
    );
  },
  onShare(listener) {
    whenDropped.add(listener);
    return () => whenDropped.delete(listener);
  },
};
