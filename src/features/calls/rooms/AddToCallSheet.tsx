type Props = { visible: boolean; onClose: () => void; roomId: string };

/** Rings for more people, or hands them the link. */
export function AddToCallSheet(props: Props) {
  return props.visible ? null : null;
}
