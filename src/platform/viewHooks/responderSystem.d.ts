/** The part that a browser's views need. */
declare module 'react-native-web/dist/modules/useResponderEvents/ResponderSystem' {
  export type ResponderConfig = Record<string, unknown>;
  export function attachListeners(): void;
  /** `id`: anything that is the view's own. */
  export function addNode(
    id: object,
    node: Element | null,
    config: ResponderConfig,
  ): void;
  export function removeNode(id: object): void;
}
