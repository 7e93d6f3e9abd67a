import { animate } from './animation';
import { PIXELS } from './brush';
import { type Scene, scenes } from './scenes';

/**
 * An address as the provider's pictures have it. The application that this server
 * hands out asks it for those in this folder.
 */
const addressOf = (name: string) =>
  `https://media.giphy.com/wendral/${name}.gif`;

const isFoundBy = ({ title, words }: Scene, query: string): boolean => {
  const text = `${title} ${words}`.toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
};

/** Stands in for GIPHY where nobody has a key for it, with a few GIFs of its own. */
export class GifProvider {
  private readonly made = new Map<string, Uint8Array<ArrayBuffer>>();

  /** Answers in the provider's form. Without a query everything is found. */
  search({ searchParams }: URL): Response {
    const query = searchParams.get('q') ?? '';
    const offset = Number(searchParams.get('offset'));
    const limit = Number(searchParams.get('limit'));
    const found = Object.entries(scenes).filter(([, scene]) =>
      isFoundBy(scene, query),
    );
    const page = found.slice(offset, offset + limit);
    return Response.json({
      data: page.map(([name, { title }]) => {
        const picture = {
          url: addressOf(name),
          width: String(PIXELS.width),
          height: String(PIXELS.height),
        };
        return {
          id: name,
          title,
          images: { downsized: picture, fixed_width_downsampled: picture },
        };
      }),
      pagination: { offset, count: page.length, total_count: found.length },
    });
  }

  /** `file`: the last part of its address. Each is drawn when it is first wanted. */
  picture(file: string): Response {
    const name = file.replace(/\.gif$/, '');
    const scene = Object.hasOwn(scenes, name) ? scenes[name] : undefined;
    if (!scene) return new Response('Not found', { status: 404 });
    const gif = this.made.get(name) ?? animate(scene);
    this.made.set(name, gif);
    return new Response(gif, {
      headers: {
        'content-type': 'image/gif',
        'cache-control': 'public, max-age=86400',
      },
    });
  }
}
