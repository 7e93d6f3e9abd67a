import { Children, forwardRef, type ReactNode, type Ref, use } from 'react';
import TextAncestorContext from 'react-native-web/dist/exports/Text/TextAncestorContext';
import { useLocaleContext } from 'react-native-web/dist/modules/useLocale';

import { type HostProps, ownDirection, useElement } from './host.web';
import StyleSheet from './StyleSheet.web';
import type { Host } from './useElementLayout.web';

/** A browser draws them all the same. A phone stops there. */
function warnOfBareWords(children: ReactNode): void {
  for (const child of Children.toArray(children))
    if (typeof child === 'string')
      console.error(`Words in a view need a text around them: ${child}`);
}

/** The element of a view, for what is one itself. */
export function useView(props: HostProps, ref: Ref<Host>) {
  if (process.env.NODE_ENV !== 'production')
    warnOfBareWords(props.children as ReactNode);
  const isInText = use(TextAncestorContext);
  const around = useLocaleContext();
  return useElement('div', props, ref, {
    style: [styles.view$raw, isInText && styles.inText, props.style],
    direction: ownDirection(props) ?? around.direction,
  });
}

/** The browser's `View`: as much work as the properties that it has. */
const View = forwardRef<Host, HostProps>(function View(props, ref) {
  return useView(props, ref);
});

const styles = StyleSheet.create({
  view$raw: {
    alignContent: 'flex-start',
    alignItems: 'stretch',
    backgroundColor: 'transparent',
    border: '0 solid black',
    boxSizing: 'border-box',
    display: 'flex',
    flexBasis: 'auto',
    flexDirection: 'column',
    flexShrink: 0,
    listStyle: 'none',
    margin: 0,
    minHeight: 0,
    minWidth: 0,
    padding: 0,
    position: 'relative',
    textDecoration: 'none',
    zIndex: 0,
  },
  inText: { display: 'inline-flex' },
});

export default View;
