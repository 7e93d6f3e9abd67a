import type { StatusOverlay } from '../status';

type Props = { overlays: StatusOverlay[]; width: number; height: number };

/** Words and emoji over a photo, on an area of this size. Takes no touches. */
export const StoryOverlays: (props: Props) => React.ReactNode = () => null;
