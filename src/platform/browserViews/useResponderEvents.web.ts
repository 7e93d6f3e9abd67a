import { type RefObject, useEffect, useRef } from 'react';
import {
  addNode,
  attachListeners,
  type ResponderConfig,
  removeNode,
} from 'react-native-web/dist/modules/useResponderEvents/ResponderSystem';

function wantsTouches(config: ResponderConfig): boolean {
  for (const name in config)
    if (config[name] && name.includes('ShouldSet')) return true;
  return false;
}

/** Does next to nothing for a view that doesn't want to answer touches. */
export default function useResponderEvents(
  host: RefObject<Element | null>,
  config: ResponderConfig,
): void {
  const id = useRef(null);
  const wanted = wantsTouches(config) ? config : null;
  useEffect(() => {
    if (!wanted) return removeNode(id);
    attachListeners();
    addNode(id, host.current, wanted);
  }, [host, wanted]);
  // Not with each change: whoever is answering a touch goes on.
  useEffect(() => () => removeNode(id), []);
}
