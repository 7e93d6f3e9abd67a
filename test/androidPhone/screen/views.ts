export type Props = Record<string, unknown>;
export type Frame = { x: number; y: number; width: number; height: number };

/** What stays of a view through all the versions that React makes of it. */
export type Identity = {
  name: string;
  tag: number;
  /** React's own, by which it knows whom an event concerns. */
  handle: unknown;
  /** The version on the screen. */
  shown?: View;
  /** Within the view around it. */
  frame?: Frame;
  /** How often somebody has typed there. */
  changes: number;
};

export class View {
  constructor(
    readonly identity: Identity,
    readonly props: Props,
    readonly children: View[] = [],
  ) {}

  /** On the whole screen. */
  place: Frame = { x: 0, y: 0, width: 0, height: 0 };

  get name(): string {
    return this.identity.name;
  }
  get isText(): boolean {
    return this.name === 'RCTText';
  }
  get isField(): boolean {
    return this.name === 'AndroidTextInput';
  }
  /** A sheet, a dialog or another that lies over the screen. */
  get isWindow(): boolean {
    return this.name === 'RCTModalHostView';
  }
  get isDisabled(): boolean {
    const state = this.props.accessibilityState as { disabled?: boolean };
    return state?.disabled ?? false;
  }
  get text(): string {
    if (this.name === 'RCTRawText') return String(this.props.text ?? '');
    return this.children.map(({ text }) => text).join('');
  }
  /** What a person, or somebody who reads the screen to them, knows it by. */
  get labels(): string[] {
    const { accessibilityLabel, placeholder } = this.props;
    // A message ends in empty room for its time.
    const text = this.isText && this.text.replace(/[\s\u200b]+$/, '');
    const labels = [accessibilityLabel, placeholder, text];
    return labels.filter((label) => typeof label === 'string');
  }
}

export function* everyView(views: View[]): Generator<View> {
  for (const view of views) {
    yield view;
    yield* everyView(view.children);
  }
}
