/** What our views need of these packages inside, which have no types of their own. */

declare module 'react-dom/server' {
  import type { ReactNode } from 'react';
  // Gives the HTML at once, without running effects.
  export function renderToStaticMarkup(page: ReactNode): string;
}

/**
 * TypeScript takes these declarations at their word. If the package changes inside, nothing here
 * fails to compile, so compare them by hand when it is updated.
 */
declare module 'react-native-web/dist/exports/StyleSheet/compiler' {
  type Values = Record<string, unknown>;
  // The order belongs to the whole group: staticStyles hands it to the sheet with each of the
  // rules.
  type OrderedRules = [rules: string[], order: number];
  /** Class names by property. Those for each direction are an array. */
  export type Classes = Record<string, unknown>;
  // Expects a style that went through `preprocess`. The classes have no effect until the rules
  // returned with them are in the sheet.
  export function atomic(style: Values): [Classes, OrderedRules[]];
  export function classic(
    style: Values,
    name: string,
  ): [Classes, OrderedRules[]];
  // For an element's own values as soon as one of them isn't plain. resolveStyle deals with plain
  // ones by itself.
  export function inline(style: Values, isRtl: boolean): Values;
}

declare module 'react-native-web/dist/exports/StyleSheet/compiler/normalizeValueWithProperty' {
  // The property decides about units: 10 becomes "10px" for `width` but stays a number for
  // `opacity`.
  export default function normalizeValueWithProperty(
    value: unknown,
    property: string,
  ): unknown;
}

declare module 'react-native-web/dist/exports/StyleSheet/dom' {
  export function createSheet(): {
    id: string;
    getTextContent(): string;
    /**
     * Rules of a higher order stand further down in the sheet, so they win over equally specific
     * ones of a lower order.
     */
    insert(rule: string, order: number): void;
  };
}

declare module 'react-native-web/dist/exports/StyleSheet/preprocess' {
  export function preprocess(
    style: Record<string, unknown>,
  ): Record<string, unknown>;
}

declare module 'react-native-web/dist/exports/StyleSheet/validate' {
  export function validate(style: object): void;
}

declare module 'react-native-web/dist/modules/usePressEvents/PressResponder' {
  import type { KeyboardEvent, MouseEvent } from 'react';
  /** Follows a finger, a mouse or a key until it has pressed or held. */
  export default class PressResponder {
    constructor(config: object);
    /**
     * Takes new handlers without a new responder, so that a press in progress survives a render.
     */
    configure(config: object): void;
    /**
     * Cancels timers that are still waiting, which matters when the view goes away in the middle
     * of a press.
     */
    reset(): void;
    getEventHandlers(): {
      /**
       * Handlers not named below come out as unknown and need a cast before they can be called.
       */
      [onResponder: string]: unknown;
      onClick: (event: MouseEvent) => void;
      onContextMenu: (event: MouseEvent) => void;
      onKeyDown: (event: KeyboardEvent) => void;
    };
  }
}

declare module 'react-native-web/dist/modules/useResponderEvents/ResponderSystem' {
  export type ResponderConfig = Record<string, unknown>;
  // Must bear being called again: useResponderEvents does so before each node it adds.
  export function attachListeners(): void;
  /** `id`: anything that is the view's own. */
  export function addNode(
    id: object,
    node: Element | null,
    config: ResponderConfig,
  ): void;
  // Must accept an id that was never added, since useResponderEvents also calls it for views that
  // don't want touches.
  export function removeNode(id: object): void;
}

declare module 'react-native-web/dist/exports/Text/TextAncestorContext' {
  import type { Context } from 'react';
  /** Whether a text is around. */
  const TextAncestorContext: Context<boolean>;
  export default TextAncestorContext;
}

declare module 'react-native-web/dist/exports/UIManager' {
  // What the numbers mean depends on the method: `measure` tells x, y, width, height and the place
  // on the page, the other two tell four numbers.
  type Place = (...place: number[]) => void;
  const UIManager: {
    measure(element: Element, tell: Place): void;
    measureInWindow(element: Element, tell: Place): void;
    /**
     * `onFail` comes before `tell` here, the other way round from the method on React Native's
     * views. usePlatformMethods swaps them.
     */
    measureLayout(
      element: Element,
      ancestor: Element,
      onFail: (() => void) | undefined,
      tell: Place,
    ): void;
  };
  export default UIManager;
}

declare module 'react-native-web/dist/modules/AccessibilityUtil' {
  const AccessibilityUtil: {
    /**
     * Undefined if the role names no element; typeFor then goes by `href`.
     */
    propsToAccessibilityComponent(props: object): string | undefined;
    propsToAriaRole(props: object): string | undefined;
  };
  export default AccessibilityUtil;
}

declare module 'react-native-web/dist/modules/forwardedProps' {
  // The names are the keys, and host.web.tsx reads nothing else.
  type Names = Record<string, true>;
  export const clickProps: Names;
  export const focusProps: Names;
  export const keyboardProps: Names;
  export const mouseProps: Names;
  export const touchProps: Names;
}

declare module 'react-native-web/dist/modules/mergeRefs' {
  import type { Ref, RefCallback } from 'react';
  // Gives a function whatever form the references have, so useHost can call even a single one
  // without asking which it is.
  export default function mergeRefs<Host>(
    ...refs: (Ref<Host> | undefined)[]
  ): RefCallback<Host>;
}

declare module 'react-native-web/dist/modules/useLocale' {
  import type { ReactNode } from 'react';
  export function getLocaleDirection(locale: string): string;
  export function useLocaleContext(): { direction: string };
  export function LocaleProvider(props: {
    direction: string;
    locale?: string;
    children: ReactNode;
  }): ReactNode;
}

declare module 'react-native-web/dist/vendor/react-native/FlatList' {
  import { Component } from 'react';
  import type { FlatListProps } from 'react-native';
  import type { List } from './addUpRows';
  export default class FlatList<Item> extends Component<FlatListProps<Item>> {
    _listRef?: List;
  }
}

declare module 'react-native-web/dist/vendor/react-native/VirtualizedList/VirtualizedListCellRenderer' {
  import { Component } from 'react';
  export type CellProps = Record<string, unknown>;
  export type CellState = { separatorProps: { leadingItem: unknown } };
  /** One item of a list. */
  export default class Cell extends Component<CellProps, CellState> {
    /**
     * Null leaves the state as it was.
     */
    static getDerivedStateFromProps(
      props: CellProps,
      state: CellState,
    ): CellState | null;
  }
}
