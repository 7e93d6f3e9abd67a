/** The same for everybody: calls don't wear the accent that a person chose. */
export const CALL_COLORS = {
  red: '#B42E2E',
  green: '#167A52',
  blueTop: '#3A36DB',
  blueMid: '#2C29B3',
  blueBottom: '#22208A',
} as const;

/** On the dark grounds of calls. */
export const onCall = {
  text: '#FFFFFF',
  textMuted: 'rgba(255,255,255,0.78)',
  glass: 'rgba(255,255,255,0.14)',
  edge: 'rgba(255,255,255,0.10)',
  warning: '#F4A000',
} as const;
