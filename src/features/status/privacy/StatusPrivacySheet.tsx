type Props = { visible: boolean; onClose: () => void };

/** Chooses who sees what one shares from now on. */
export const StatusPrivacySheet: (props: Props) => React.ReactNode = () => null;
