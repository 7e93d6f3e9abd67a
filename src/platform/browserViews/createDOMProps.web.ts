/*
 * Turns React Native's properties into those of a browser element. elementProps goes through the
 * given ones once, hands those with an ARIA name to addAria and copies what may stay. Then it sets
 * role, tab index, data attributes, id and type, and last the class and style that addLook gets
 * from resolveStyle. The tables of names are filled when the module loads and are only read after
 * that. createDOMProps does the same without a set of known names, so whatever isn't turned into
 * something else is passed on.
 */
import AccessibilityUtil from 'react-native-web/dist/modules/AccessibilityUtil';

import { resolveStyle } from './resolveStyle.web';
import StyleSheet from './StyleSheet.web';

export type Properties = Record<string, unknown>;

/** Properties that begin with "accessibility", and what follows "aria-" for them. */
const ariaNames: Record<string, string> = {
  ColumnCount: 'colcount',
  ColumnIndex: 'colindex',
  ColumnSpan: 'colspan',
  LiveRegion: 'live',
};
for (const name of (
  'ActiveDescendant Atomic AutoComplete Busy Checked Controls Current DescribedBy ' +
  'Details Disabled ErrorMessage Expanded FlowTo HasPopup Hidden Invalid ' +
  'KeyShortcuts Label LabelledBy Level Modal Multiline MultiSelectable Orientation ' +
  'Owns Placeholder PosInSet Pressed ReadOnly Required RoleDescription RowCount ' +
  'RowIndex RowSpan Selected SetSize Sort ValueMax ValueMin ValueNow ValueText'
).split(' '))
  ariaNames[name] = name.toLowerCase();

/**
 * Both spellings lead to one attribute: `aria-colcount` and `accessibilityColumnCount` give
 * `aria-colcount`. A name that leads to itself is the browser's spelling, and elementProps lets it
 * win if both are set, whichever comes first.
 */
const attributes = new Map<string, string>();
for (const [name, aria] of Object.entries(ariaNames)) {
  attributes.set(`aria-${aria}`, `aria-${aria}`);
  attributes.set(`accessibility${name}`, `aria-${aria}`);
}

/** They become something else, below. */
const turned = new Set(
  (
    'accessibilityRole dataSet focusable id nativeID pointerEvents role style ' +
    'tabIndex testID'
  ).split(' '),
);

const fields = new Set(['input', 'select', 'textarea']);
const tabIndices = new Set<unknown>([0, '0', -1, '-1']);
const focusable = new Set([...fields, 'a', 'button']);
const focusableRoles = new Set([
  'button',
  'checkbox',
  'link',
  'radio',
  'textbox',
  'switch',
]);

function addAria(
  element: Properties,
  type: unknown,
  attribute: string,
  value: unknown,
): void {
  const isField = fields.has(type as string);
  switch (attribute) {
    case 'aria-disabled':
      // Nothing but true counts: with false the attribute is left out, not written as "false".
      if (value !== true) return;
      if (isField || type === 'button' || type === 'form')
        element.disabled = true;
      break;
    case 'aria-hidden':
      if (value !== true) return;
      break;
    case 'aria-live':
      // Returns at once, since the assignment after the switch would put "none" back.
      element[attribute] = value === 'none' ? 'off' : value;
      return;
    case 'aria-readonly':
      if (isField) element.readOnly = true;
      break;
    case 'aria-required':
      if (isField) element.required = true;
  }
  // Several ids become one string: ['a', 'b'] gives "a b".
  element[attribute] = Array.isArray(value) ? value.join(' ') : value;
}

/**
 * `rowKey` becomes `row-key`, so that a data set's entry ends up as `data-row-key`.
 */
const hyphened = (name: string) =>
  name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/**
 * The first answer wins: a tab index of 0 or -1, then `focusable` being false, then the type, then
 * the role. Undefined leaves it to the browser, as for a button that isn't disabled.
 */
function tabIndexOf(type: unknown, role: unknown, props: Properties): unknown {
  if (tabIndices.has(props.tabIndex)) return props.tabIndex;
  if (props.focusable === false) return '-1';
  if (focusable.has(type as string))
    return props.accessibilityDisabled === true ? '-1' : undefined;
  const isReached =
    props.focusable === true || focusableRoles.has(role as string);
  return isReached ? '0' : undefined;
}

const touches = StyleSheet.create({
  auto: { pointerEvents: 'auto' },
  'box-none': { pointerEvents: 'box-none' },
  'box-only': { pointerEvents: 'box-only' },
  none: { pointerEvents: 'none' },
});

/** `direction`: in which the element's beginning and end are meant. */
export type Look = { style: unknown; direction: string | undefined };

function addLook(
  element: Properties,
  { style, direction }: Look,
  pointerEvents: unknown,
): void {
  // Put behind the style, where it wins over a `pointerEvents` in there. Without a match the style
  // goes on alone.
  const ownTouches = touches[pointerEvents as keyof typeof touches];
  const [className, own] = resolveStyle(
    ownTouches ? [style, ownTouches] : style,
    direction === 'rtl',
  );
  if (className) element.className = className;
  if (own) element.style = own;
}

/**
 * The browser's names and values for properties of React Native. `known`: those that
 * an element may have besides, if not all.
 */
export function elementProps(
  type: unknown,
  props: Properties,
  look: Look,
  known?: ReadonlySet<string>,
): Properties {
  const element: Properties = {};
  for (const name in props) {
    const value = props[name];
    // Leaves out null and undefined alone: 0, false and an empty string go on.
    if (value == null) continue;
    const attribute = attributes.get(name);
    if (!attribute) {
      if (known ? known.has(name) : !turned.has(name)) element[name] = value;
    } else if (attribute === name || props[attribute] == null)
      addAria(element, type, attribute, value);
  }
  const role =
    props.role || props.accessibilityRole
      ? AccessibilityUtil.propsToAriaRole(props)
      : undefined;
  if (role) element.role = role === 'none' ? 'presentation' : role;
  const tabIndex = tabIndexOf(type, role, props);
  if (tabIndex !== undefined) element.tabIndex = tabIndex;
  const data = props.dataSet as Properties | undefined;
  for (const name in data)
    if (data[name] != null) element[`data-${hyphened(name)}`] = data[name];
  const id = props.id ?? props.nativeID;
  if (id != null) element.id = id;
  if (props.testID != null) element['data-testid'] = props.testID;
  // Without a type the browser takes a button for one that submits its form. A type copied above
  // is kept.
  if (type === 'button') element.type ??= 'button';
  addLook(element, look, props.pointerEvents);
  return element;
}

/** For the package's own elements. */
export default function createDOMProps(
  type: unknown,
  props: Properties | null,
  { writingDirection }: { writingDirection?: string } = {},
): Properties {
  const look = { style: props?.style, direction: writingDirection };
  return elementProps(type, props ?? {}, look);
}
