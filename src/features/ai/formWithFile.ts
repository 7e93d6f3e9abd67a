import { digest } from '../../platform/digest';

type FormFile = { name: string; mimeType: string; bytes: Uint8Array };

/**
 * A form with a file, as browsers send it. Phones and browsers build one from
 * different things; the bytes are the same.
 */
export function formWithFile(
  { name, mimeType, bytes }: FormFile,
  fields: Record<string, string>,
) {
  const boundary = digest.randomUUID();
  const head = (about: string) =>
    `--${boundary}\r\nContent-Disposition: form-data; ${about}\r\n\r\n`;
  const others = Object.entries(fields).map(
    ([field, value]) => `\r\n${head(`name="${field}"`)}${value}`,
  );
  const encode = (text: string) => new TextEncoder().encode(text);
  const parts = [
    encode(
      head(`name="file"; filename="${name}"\r\nContent-Type: ${mimeType}`),
    ),
    bytes,
    encode(`${others.join('')}\r\n--${boundary}--\r\n`),
  ];
  const body = new Uint8Array(
    parts.reduce((sum, { length }) => sum + length, 0),
  );
  let at = 0;
  for (const part of parts) {
    body.set(part, at);
    at += part.length;
  }
  return {
    body: body.buffer,
    headers: { 'Content-Type': `multipart/form-data; boundary=${boundary}` },
  };
}
