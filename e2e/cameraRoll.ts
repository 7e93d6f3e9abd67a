import type { Locator, Page } from 'playwright-core';

export const COLOURS = ['red', 'lime', 'blue', 'yellow'] as const;
type Colour = (typeof COLOURS)[number];

/** Files of one colour each, as a phone's camera makes them. */
export async function takePictures(page: Page, videoColour: Colour) {
  const made = await page.evaluate(
    async ({ colours, videoColour }) => {
      const canvas = document.createElement('canvas');
      const pen = canvas.getContext('2d');
      if (!pen) throw new Error('The browser draws nothing');
      const paint = (colour: string) => {
        pen.fillStyle = colour;
        pen.fillRect(0, 0, canvas.width, canvas.height);
      };
      async function film(colour: string): Promise<Blob> {
        const camera = new MediaRecorder(canvas.captureStream(25), {
          mimeType: 'video/webm;codecs=vp8',
        });
        const parts: Blob[] = [];
        camera.ondataavailable = ({ data }) => {
          if (data.size > 0) parts.push(data);
        };
        const isDone = new Promise((resolve) => (camera.onstop = resolve));
        camera.start(100);
        // On a busy machine the first frame is late: without it this is no film.
        for (let frame = 0; frame < 20 || parts.length === 0; frame += 1) {
          paint(colour);
          await new Promise((resolve) => setTimeout(resolve, 40));
        }
        camera.stop();
        await isDone;
        return new Blob(parts);
      }
      async function photo(colour: string): Promise<Blob> {
        paint(colour);
        return new Promise((resolve, reject) =>
          canvas.toBlob(
            (blob) => (blob ? resolve(blob) : reject(new Error('No photo'))),
            'image/jpeg',
          ),
        );
      }
      [canvas.width, canvas.height] = [800, 600];
      const files = [];
      for (const colour of colours) {
        const isVideo = colour === videoColour;
        const file = await (isVideo ? film(colour) : photo(colour));
        const bytes = new Uint8Array(await file.arrayBuffer());
        let text = '';
        for (const byte of bytes) text += String.fromCharCode(byte);
        files.push({
          name: `${colour}.${isVideo ? 'webm' : 'jpg'}`,
          mimeType: isVideo ? 'video/webm' : 'image/jpeg',
          content: btoa(text),
        });
      }
      return files;
    },
    { colours: COLOURS, videoColour },
  );
  return made.map(({ content, ...file }) => ({
    ...file,
    buffer: Buffer.from(content, 'base64'),
  }));
}

/** The colours of the pictures that are drawn there, in their order. */
export const coloursOf = (pictures: Locator): Promise<string[]> =>
  pictures.evaluateAll((elements, colours) => {
    const canvas = new OffscreenCanvas(1, 1);
    const pen = canvas.getContext('2d', { willReadFrequently: true });
    if (!pen) throw new Error('The browser draws nothing');
    return elements.map((element) => {
      // What still loads stands over a preview.
      const image = [...element.querySelectorAll('img')]
        .filter(({ complete, naturalWidth }) => complete && naturalWidth > 0)
        .at(-1);
      if (!image) return 'none';
      pen.drawImage(image, 0, 0, 1, 1);
      const [red = 0, green = 0, blue = 0] = pen.getImageData(0, 0, 1, 1).data;
      const has = (part: number) => Number(part > 128);
      const place = ['100', '010', '001', '110'].indexOf(
        `${has(red)}${has(green)}${has(blue)}`,
      );
      return colours[place] ?? 'another';
    });
  }, COLOURS);
