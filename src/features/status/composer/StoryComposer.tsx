import type { StatusOverlay } from '../status';

type Props = {
  visible: boolean;
  mediaUri: string | null;
  isPosting: boolean;
  onCancel: () => void;
  /** The file is null when the photo stayed as it was picked. */
  onPost: (
    caption: string,
    overlays: StatusOverlay[],
    editedUri: string | null,
  ) => void;
};

/** Dresses a photo before it is shared. */
export const StoryComposer: (props: Props) => React.ReactNode = () => null;
