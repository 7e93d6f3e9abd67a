/** Arabic and Persian keyboards write digits of their own. */
export const asciiDigits = (text: string) =>
  text.replace(/[\u0660-\u0669\u06f0-\u06f9]/g, (digit) =>
    String(digit.charCodeAt(0) % 16),
  );

/** The digits of a text, whatever stands between them. */
export const digitsOf = (text: string) => asciiDigits(text).replace(/\D/g, '');

/** As the phone groups it, in the digits that all of the application writes. */
export const formatCount = (count: number) =>
  count.toLocaleString(undefined, { numberingSystem: 'latn' });
