import { Component, type ReactElement } from 'react';

import { CrashScreen } from './CrashScreen';

type Props = { children: ReactElement };
type State = { error: Error | null };

/** One screen that fails leaves the others, and the way back, as they are. */
export class ScreenBoundary extends Component<Props, State> {
  state: State = { error: null };

  static getDerivedStateFromError = (error: Error): State => ({ error });

  retry = async () => this.setState({ error: null });

  render() {
    const { error } = this.state;
    if (error) return <CrashScreen error={error} retry={this.retry} />;
    return this.props.children;
  }
}
