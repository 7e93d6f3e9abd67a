/*
 * Makes the React element of a view or text and adds listeners for layout and touches where its
 * properties ask for them. useElement chooses the type, has elementProps name the properties, and
 * then sets the link, `more`, the direction and the reference, in that order, so that later ones
 * win. For a view that listens, useHost keeps the element in a reference of its own, which
 * LayoutListener and TouchListener hand to their hooks. Both stand beside the element and draw
 * nothing.
 */
import {
  type ElementType,
  type ReactNode,
  type Ref,
  type RefObject,
  useMemo,
  useRef,
} from 'react';
import { jsx } from 'react/jsx-runtime';
import AccessibilityUtil from 'react-native-web/dist/modules/AccessibilityUtil';
import * as forwardedProps from 'react-native-web/dist/modules/forwardedProps';
import mergeRefs from 'react-native-web/dist/modules/mergeRefs';
import {
  getLocaleDirection,
  LocaleProvider,
} from 'react-native-web/dist/modules/useLocale';
import type { ViewProps } from 'react-native';

import { elementProps, type Look, type Properties } from './createDOMProps.web';
import useElementLayout, { type Host } from './useElementLayout.web';
import useResponderEvents from './useResponderEvents.web';
import './usePlatformMethods.web';

/** What views and texts hand on to their element as it is. */
const known = new Set([
  ...Object.keys(forwardedProps.clickProps),
  ...Object.keys(forwardedProps.focusProps),
  ...Object.keys(forwardedProps.keyboardProps),
  ...Object.keys(forwardedProps.mouseProps),
  ...Object.keys(forwardedProps.touchProps),
  'children',
  'inert',
  'lang',
  'onScroll',
  'onWheel',
  'suppressHydrationWarning',
]);

/** The browser's own properties, which React Native's types leave out. */
type BrowserProps = {
  dir?: string;
  lang?: string;
  href?: string;
  hrefAttrs?: { download?: string; rel?: string; target?: string };
};
export type HostProps = Properties & BrowserProps & Pick<ViewProps, 'onLayout'>;

/** Only for a view that says so itself: others follow what they stand in. */
export const ownDirection = ({ dir, lang }: HostProps): string | undefined =>
  dir || (lang == null ? undefined : getLocaleDirection(lang));

function addLink(element: Properties, { href, hrefAttrs }: HostProps): void {
  element.href = href;
  const { download, rel, target } = hrefAttrs ?? {};
  if (download != null) element.download = download;
  if (rel != null) element.rel = rel;
  // `blank` becomes `_blank`, while `_self` stays as it is.
  if (typeof target === 'string')
    element.target = target.startsWith('_') ? target : `_${target}`;
}

/**
 * An element named by the role goes first, then a link if there is an `href`, and last the usual
 * type.
 */
function typeFor(props: HostProps, usual: ElementType): ElementType {
  const type =
    props.role || props.accessibilityRole
      ? AccessibilityUtil.propsToAccessibilityComponent(props)
      : undefined;
  // It names elements alone.
  return (type as ElementType) ?? (props.href == null ? usual : 'a');
}

/**
 * Asks for the same kind of names as useResponderEvents, those with `ShouldSet`. A view that
 * merely has a handler for a touch in progress gets no listener, since it could not become the one
 * that answers.
 */
const answersTouches = (props: Properties): boolean =>
  Boolean(
    props.onStartShouldSetResponder ||
    props.onStartShouldSetResponderCapture ||
    props.onMoveShouldSetResponder ||
    props.onMoveShouldSetResponderCapture ||
    props.onScrollShouldSetResponder ||
    props.onScrollShouldSetResponderCapture ||
    props.onSelectionChangeShouldSetResponder ||
    props.onSelectionChangeShouldSetResponderCapture,
  );

type ListenerProps = { host: RefObject<Host | null>; props: HostProps };

// What only few views need, which would cost the others time.

function LayoutListener({ host, props }: ListenerProps) {
  // A component can be drawn or left out, while a hook must not be skipped from one render to the
  // next.
  useElementLayout(host, props.onLayout);
  return null;
}

function TouchListener({ host, props }: ListenerProps) {
  useResponderEvents(host, props);
  return null;
}

/** `host` is there for listeners alone: other elements only get what was asked for. */
function useHost(isListening: boolean, forwardedRef: Ref<Host>) {
  const host = useRef<Host>(null);
  // Kept between renders: with a new function React would call the old one with null and the new
  // one with the element, each time the view is drawn.
  const setHost = useMemo(() => {
    if (!isListening) return forwardedRef;
    const forward = mergeRefs(forwardedRef);
    return (element: Host | null) => {
      host.current = element;
      forward(element);
    };
  }, [isListening, forwardedRef]);
  return { host, setHost };
}

/** The element of a view or text. `more` goes before what its properties say. */
export function useElement(
  usualType: ElementType,
  props: HostProps,
  forwardedRef: Ref<Host>,
  look: Look,
  more?: Properties,
) {
  const isAnswering = answersTouches(props);
  const isListening = Boolean(props.onLayout) || isAnswering;
  const { host, setHost } = useHost(isListening, forwardedRef);
  const type = typeFor(props, usualType);
  const element = elementProps(type, props, look, known);
  if (props.href != null) addLink(element, props);
  // Before the direction is looked at, so that children given here are wrapped in it as well.
  if (more) Object.assign(element, more);
  const direction = ownDirection(props);
  if (direction) {
    // With `lang` "ar" and no `dir` this is "rtl". The attribute tells the browser, the provider
    // tells the views inside.
    element.dir = direction;
    element.children = (
      <LocaleProvider direction={direction} locale={props.lang}>
        {element.children as ReactNode}
      </LocaleProvider>
    );
  }
  if (setHost) element.ref = setHost;
  // The children are already among the properties, so none are passed apart.
  const drawn = jsx(type, element);
  if (!isListening) return drawn;
  // The element comes first: React sets its reference before the layout effect of the listener
  // behind it, which would otherwise find null and observe nothing.
  return (
    <>
      {drawn}
      {props.onLayout && <LayoutListener host={host} props={props} />}
      {isAnswering && <TouchListener host={host} props={props} />}
    </>
  );
}
