/** Tests have no page that could be closed. */
export const onPageLeave = (): (() => void) => () => undefined;
