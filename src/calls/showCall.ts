type Show = (how: { replace: boolean }) => void;

let show: Show | null = null;

/** Calls open no screen: whoever has screens says here how one is shown. */
export function setCallScreens(next: Show | null): void {
  show = next;
}

/** Brings the call's screen to the front, in place of the present one if asked. */
export const showCall = ({ replace = false } = {}): void => show?.({ replace });
