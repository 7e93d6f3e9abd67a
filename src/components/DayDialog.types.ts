export type DayDialogProps = {
  title: string;
  /** What it begins with. */
  value: Date;
  /** Days before this one can't be chosen. */
  earliest: Date;
  onChoose: (day: Date) => void;
  /** Also after something was chosen. */
  onClose: () => void;
};
