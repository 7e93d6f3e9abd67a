import { fadeIn, filling } from '../../../components/fillingPicture.web';

const FADE_MS = 240;

const fadeInNew = (image: HTMLImageElement | null) =>
  image ? fadeIn(image, FADE_MS) : undefined;

type Props = { uri: string; blur: number };

/** Larger than its place: blurred edges are half transparent. */
export const BlurredFace = ({ uri, blur }: Props) => (
  <img
    key={uri}
    ref={fadeInNew}
    src={uri}
    alt=""
    draggable={false}
    style={{
      ...filling,
      inset: -2 * blur,
      width: `calc(100% + ${4 * blur}px)`,
      height: `calc(100% + ${4 * blur}px)`,
      filter: `blur(${blur}px)`,
    }}
  />
);
