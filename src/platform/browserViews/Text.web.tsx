import { forwardRef, type MouseEvent, type ReactNode, use } from 'react';
import TextAncestorContext from 'react-native-web/dist/exports/Text/TextAncestorContext';
import { useLocaleContext } from 'react-native-web/dist/modules/useLocale';

import { type HostProps, ownDirection, useElement } from './host.web';
import StyleSheet from './StyleSheet.web';
import type { Host } from './useElementLayout.web';

type Press = (event: MouseEvent) => void;
type TextProps = HostProps & {
  numberOfLines?: number;
  onClick?: Press;
  onPress?: Press;
  selectable?: boolean;
};

function styleOf(props: TextProps, isInText: boolean): unknown[] {
  const { numberOfLines: lines = 0, selectable } = props;
  return [
    lines > 1 && { WebkitLineClamp: lines },
    isInText ? styles.textHasAncestor$raw : styles.text$raw,
    lines === 1 && styles.oneLine,
    lines > 1 && styles.someLines,
    props.style,
    selectable === true && styles.selectable,
    selectable === false && styles.notSelectable,
    props.onPress && styles.pressable,
  ];
}

function pressed({ onClick, onPress }: TextProps): Press | undefined {
  if (onClick || !onPress) return onClick;
  return (event) => {
    event.stopPropagation();
    onPress(event);
  };
}

/** What is more than words has to know that it stands in a text. */
const marked = (children: ReactNode): ReactNode =>
  children && typeof children === 'object' ? (
    <TextAncestorContext value={true}>{children}</TextAncestorContext>
  ) : (
    children
  );

/** The browser's `Text`: as much work as the properties that it has. */
const Text = forwardRef<Host, TextProps>(function Text(props, ref) {
  const isInText = use(TextAncestorContext);
  const around = useLocaleContext();
  const look = {
    style: styleOf(props, isInText),
    direction: ownDirection(props) ?? around.direction,
  };
  return useElement(isInText ? 'span' : 'div', props, ref, look, {
    children: isInText ? props.children : marked(props.children as ReactNode),
    // Its words decide, unless it stands in others.
    dir: isInText ? undefined : 'auto',
    onClick: pressed(props),
  });
});

const base = {
  backgroundColor: 'transparent',
  border: '0 solid black',
  boxSizing: 'border-box',
  color: 'black',
  display: 'inline',
  font: '14px System',
  listStyle: 'none',
  margin: 0,
  padding: 0,
  position: 'relative',
  textAlign: 'start',
  textDecoration: 'none',
  whiteSpace: 'pre-wrap',
  wordWrap: 'break-word',
};

const styles = StyleSheet.create({
  text$raw: base,
  textHasAncestor$raw: {
    ...base,
    color: 'inherit',
    font: 'inherit',
    textAlign: 'inherit',
    whiteSpace: 'inherit',
  },
  oneLine: {
    maxWidth: '100%',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    wordWrap: 'normal',
  },
  someLines: {
    display: '-webkit-box',
    maxWidth: '100%',
    overflow: 'clip',
    textOverflow: 'ellipsis',
    WebkitBoxOrient: 'vertical',
  },
  notSelectable: { userSelect: 'none' },
  selectable: { userSelect: 'text' },
  pressable: { cursor: 'pointer' },
});

export default Text;
