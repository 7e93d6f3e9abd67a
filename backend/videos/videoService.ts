import { readFileSync } from 'node:fs';

const FRAME = new URL('frame.html', import.meta.url);

const hueOf = (videoId: string): number =>
  [...videoId].reduce((sum, sign) => 7 * sum + sign.charCodeAt(0), 0) % 360;

/** Stands for a video of which nobody knows anything any more. */
const isGone = (videoId: string) => videoId.startsWith('gone');

const titleOf = (videoId: string) => `Video ${videoId}`;

const still = (videoId: string) => {
  const hue = hueOf(videoId);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180" viewBox="0 0 32 18">
<rect width="32" height="18" fill="hsl(${hue} 55% 62%)"/>
<circle cx="24" cy="5" r="2.2" fill="hsl(${hue + 50} 90% 82%)"/>
<path d="M0 18V13l7-6 6 5 5-4 14 9v1z" fill="hsl(${hue} 45% 30%)"/>
</svg>`;
};

const page = (type: string, text: string) =>
  new Response(text, { headers: { 'content-type': type } });

/**
 * Stands in for YouTube: every id is a video, which shows no more than how far it
 * has come. Its frame is steered by the same messages.
 */
export function answerForVideos({ pathname, searchParams }: URL): Response {
  const [, , what, which = ''] = pathname.split('/');
  const videoId =
    what === 'oembed' ? (searchParams.get('url') ?? '').slice(-11) : which;
  if (!/^[\w-]{11}$/.test(videoId) || (what !== 'embed' && isGone(videoId)))
    return new Response('Not found', { status: 404 });
  switch (what) {
    case 'oembed':
      return Response.json({ title: titleOf(videoId) });
    case 'vi':
      return page('image/svg+xml', still(videoId));
    case 'embed':
      return page(
        'text/html; charset=utf-8',
        readFileSync(FRAME, 'utf8')
          .replaceAll('{{hue}}', String(hueOf(videoId)))
          .replaceAll('{{title}}', titleOf(videoId))
          .replaceAll('{{gone}}', String(isGone(videoId))),
      );
    default:
      return new Response('Not found', { status: 404 });
  }
}
