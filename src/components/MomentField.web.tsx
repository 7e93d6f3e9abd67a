import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react';
import { View } from 'react-native';

import { deskKeyboard } from '../platform/deskKeyboard';
import { isDarkTheme } from '../theme/themes';
import { useTheme } from '../theme/ThemeProvider';
import { typography } from '../theme/tokens';
import { onDayAt } from '../utils/onDayAt';
import type { MomentFieldProps } from './MomentField.types';

const two = (number: number) => String(number).padStart(2, '0');
const LONGEST_YEAR = 4;
/** A year that is typed to its end; "20" isn't one yet. */
const FIRST_DAY = '1000-01-01';
const LAST_DAY = '9999-12-31';

/** As the browser's fields write it. */
const written = {
  date: (date: Date) =>
    [
      String(date.getFullYear()).padStart(LONGEST_YEAR, '0'),
      two(date.getMonth() + 1),
      two(date.getDate()),
    ].join('-'),
  time: (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`,
};

/**
 * Chooses a date or a time. The browser's own field lies over what is shown, and
 * is seen in its place while somebody may type into it.
 */
export function MomentField({
  part,
  value,
  onChange,
  earliest,
  label,
  disabled = false,
  style,
  children,
}: MomentFieldProps) {
  const theme = useTheme();
  const input = useRef<HTMLInputElement>(null);
  const [isTyped, setIsTyped] = useState(false);
  const text = written[part](value);

  function showValue(): void {
    if (input.current && input.current.value !== text)
      input.current.value = text;
  }
  // Only when another one is chosen: a date that is half typed stays as it is.
  useLayoutEffect(showValue, [text]);

  function take({ value: typed, validity }: HTMLInputElement): void {
    if (typed === '' || !validity.valid) return;
    onChange(
      part === 'date'
        ? onDayAt(new Date(`${typed}T12:00`), value)
        : onDayAt(value, new Date(`2000-01-01T${typed}`)),
    );
  }

  function open(): void {
    try {
      input.current?.showPicker();
    } catch {
      // An older browser: it opens by itself, or is typed into.
    }
  }

  return (
    <View style={style}>
      <div
        aria-hidden
        style={{
          display: 'contents',
          visibility: isTyped ? 'hidden' : undefined,
        }}
      >
        {children}
      </div>
      <input
        ref={input}
        type={part}
        defaultValue={text}
        {...(part === 'date' && {
          min: earliest ? written.date(earliest) : FIRST_DAY,
          max: LAST_DAY,
        })}
        aria-label={label}
        disabled={disabled}
        onChange={({ currentTarget }) => take(currentTarget)}
        onClick={open}
        onFocus={() => setIsTyped(deskKeyboard.isThere())}
        onKeyDown={() => setIsTyped(true)}
        onBlur={() => {
          setIsTyped(false);
          showValue();
        }}
        style={{
          ...covering,
          opacity: isTyped ? 1 : 0,
          color: theme.textPrimary,
          colorScheme: isDarkTheme(theme) ? 'dark' : 'light',
          cursor: disabled ? 'auto' : 'pointer',
        }}
      />
    </View>
  );
}

const covering: CSSProperties = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  boxSizing: 'border-box',
  margin: 0,
  padding: '0 8px',
  border: 0,
  background: 'none',
  outlineOffset: -2,
  font: 'inherit',
  fontSize: typography.sizeSm,
};
