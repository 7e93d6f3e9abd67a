/** Until the returned function is called, the screen stays on. */
export type KeepAwake = () => () => void;
