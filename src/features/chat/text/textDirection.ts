const RIGHT_TO_LEFT =
  '\\u0590-\\u07bf\\u08a0-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufeff';
const LEFT_TO_RIGHT =
  'A-Za-z\\u00c0-\\u024f\\u0370-\\u052f\\u0e00-\\u0e7f\\u1100-\\u11ff' +
  '\\u3040-\\u30ff\\u3400-\\u4dbf\\u4e00-\\u9fff\\uac00-\\ud7af';
const FIRST_LETTER = new RegExp(`([${RIGHT_TO_LEFT}])|[${LEFT_TO_RIGHT}]`);

/** Digits, signs and emoji have no direction: the first letter decides. */
export const isRtlText = (text: string | null): boolean =>
  FIRST_LETTER.exec(text ?? '')?.[1] !== undefined;
