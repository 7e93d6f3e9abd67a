import type { ComponentType, ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';

type Component = ComponentType<Record<string, unknown>>;
type Views = {
  Pressable: Component;
  View: Component;
  Text: Component;
  create: (style: object) => object;
};

// In tests they are those of the package itself.
const theirs = {
  Pressable,
  View,
  Text,
  create: (style: object) => StyleSheet.create({ style }).style,
} as Views;
let ours: Views & { written: () => string };

beforeAll(async () => {
  vi.stubGlobal('HTMLElement', class {});
  vi.stubGlobal('ResizeObserver', class {});
  const sheet = (await import('./StyleSheet.web')).default;
  ours = {
    Pressable: (await import('./Pressable.web')).default as Component,
    View: (await import('./View.web')).default as Component,
    Text: (await import('./Text.web')).default as Component,
    create: (style) => sheet.create({ style: style as never }).style,
    written: () => sheet.getSheet().textContent,
  };
});
afterAll(() => vi.unstubAllGlobals());

/** With attributes and classes in one order: a browser doesn't mind theirs. */
const markup = (page: ReactNode) =>
  renderToStaticMarkup(page).replace(
    /<(\w+) ([^>]*)>/g,
    (_, tag: string, rest: string) => {
      const attributes = [...rest.matchAll(/([\w-]+)="([^"]*)"/g)];
      const lines = attributes.map(([, name, value = '']) =>
        name === 'class'
          ? `class ${value.split(' ').sort().join(' ')}`
          : `${name} ${value}`,
      );
      return `\n<${tag}>\n${lines.sort().join('\n')}\n`;
    },
  );

const press = () => undefined;

const cases: Record<string, (views: Views) => ReactNode> = {
  'what screen readers hear': ({ View }) => (
    <>
      <View role="button" aria-label="a" accessibilityLabel="b" aria-disabled />
      <View accessibilityRole="header" aria-level={2} aria-hidden={false} />
      <View accessibilityRole="adjustable" accessibilityValueNow={3} />
      <View role="none" accessibilityLiveRegion="none" aria-hidden />
      <View aria-labelledby={['a', 'b']} accessibilityColumnCount={2} />
      <View role="article" accessibilityState={{ busy: true }} aria-busy />
    </>
  ),
  'focus, names and data': ({ View }) => (
    <>
      <View tabIndex={0} id="a" nativeID="b" testID="c" />
      <View focusable role="tab" nativeID="b" dataSet={{ aB: 1, c: null }} />
      <View focusable={false} role="button" tabIndex={3} />
      <View role="switch" elevation={3} hitSlop={4} inert />
    </>
  ),
  'what can be pressed': ({ Pressable, View, create }) => (
    <>
      <Pressable
        role="button"
        aria-label="a"
        hitSlop={4}
        delayLongPress={280}
        onPress={press}
        onLongPress={press}
        style={[create({ height: 3 }), { width: 5 }]}
      >
        <View />
      </Pressable>
      <Pressable disabled role="button" testID="b" tabIndex={-1} />
      <Pressable
        role="article"
        style={({ pressed }: { pressed: boolean }) => ({
          opacity: pressed ? 0.5 : 0.9,
        })}
      >
        {({ pressed }: { pressed: boolean }) => (pressed ? <View /> : null)}
      </Pressable>
    </>
  ),
  links: ({ View, Text }) => (
    <>
      <View href="/a" hrefAttrs={{ target: 'blank', rel: 'c' }} />
      <Text href="/a" role="link" onPress={press} />
    </>
  ),
  'styles, of which the last one wins': ({ View, create }) => {
    const red = create({ color: 'red', padding: 4, marginStart: 5 });
    const wide = create({ width: 5, paddingHorizontal: 2, color: 'blue' });
    return (
      <>
        <View style={[red, [wide, false, { height: 3 }]]} />
        <View style={[red, { color: '#123456', width: undefined }, wide]} />
        <View style={[{ color: 'green', opacity: 0.5 }, red]} />
        <View style={[wide, { color: null, width: null }]} />
        <View style={[{ margin: 2, marginLeft: 3 }, { marginTop: 4 }]} />
        <View style={[{ marginLeft: 3 }, { margin: 2, flex: 1 }]} />
        <View style={[red, { $$css: true, own: 'their-class' }]} />
      </>
    );
  },
  'values that a browser writes in another way': ({ View, create }) => {
    const style = {
      transform: [{ translateX: 3 }, { scale: 2 }],
      shadowColor: 'black',
      shadowOpacity: 0.5,
      borderColor: '#12345678',
      aspectRatio: 2,
      lineHeight: 20,
      fontFamily: 'System',
      inset: 0,
    };
    return (
      <>
        <View style={style} />
        <View style={create({ ...style })} />
      </>
    );
  },
  touches: ({ View, create }) => (
    <>
      <View pointerEvents="box-none" style={{ pointerEvents: 'auto' }} />
      <View style={[create({ pointerEvents: 'none' }), { height: 1 }]} />
    </>
  ),
  'both directions': ({ View, Text, create }) => {
    const style = { marginStart: 3, left: 2, textAlign: 'end' };
    const inside = <View style={[create({ ...style }), { end: 4 }]} />;
    return (
      <>
        {inside}
        <View dir="rtl">
          {inside}
          <Text style={style}>a</Text>
          <View dir="ltr">{inside}</View>
        </View>
        <View lang="ar" style={style} />
      </>
    );
  },
  texts: ({ View, Text }) => (
    <>
      <Text numberOfLines={1} selectable={false}>
        a <Text style={{ fontWeight: 'bold' }}>b</Text>
        <View />
      </Text>
      <Text numberOfLines={3} selectable onPress={press} dir="rtl">
        {3}
      </Text>
    </>
  ),
};

test.each(Object.entries(cases))('%s', (_name, draw) => {
  expect(markup(draw(ours))).toBe(markup(draw(theirs)));
});

test('a style costs nothing until a view has it', () => {
  const style = ours.create({ width: 1234 });
  expect(ours.written()).not.toContain('1234px');
  renderToStaticMarkup(<ours.View style={style} />);
  expect(ours.written()).toContain('1234px');
});
