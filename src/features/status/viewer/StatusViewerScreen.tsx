type Props = { authorId: string };

/** Plays what one person shares, the oldest first. */
export const StatusViewerScreen: (props: Props) => React.ReactNode = () => null;
