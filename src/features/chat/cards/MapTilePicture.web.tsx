import type { MapTilePictureProps } from './MapTilePicture';

export const MapTilePicture = ({
  tile: { url, left, top, size },
  ...events
}: MapTilePictureProps) => (
  <img
    src={url}
    alt=""
    draggable={false}
    style={{ position: 'absolute', left, top, width: size, height: size }}
    {...events}
  />
);
