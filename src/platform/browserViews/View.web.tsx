import { forwardRef, use } from 'react';
import TextAncestorContext from 'react-native-web/dist/exports/Text/TextAncestorContext';
import { useLocaleContext } from 'react-native-web/dist/modules/useLocale';

import { type HostProps, ownDirection, useElement } from './host.web';
import StyleSheet from './StyleSheet.web';
import type { Host } from './useElementLayout.web';

/** The browser's `View`: as much work as the properties that it has. */
const View = forwardRef<Host, HostProps>(function View(props, ref) {
  const isInText = use(TextAncestorContext);
  const around = useLocaleContext();
  return useElement('div', props, ref, {
    style: [styles.view$raw, isInText && styles.inText, props.style],
    direction: ownDirection(props) ?? around.direction,
  });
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
