import type { LayoutDirection } from './layoutDirection.types';

let rightToLeft: boolean | undefined;

export const layoutDirection: LayoutDirection = {
  isRtl: () => rightToLeft === true,
  textAlignFor: (script) => (script === 'rtl' ? 'right' : 'left'),
  follow: (_language, { isRtl }) => {
    rightToLeft ??= isRtl;
  },
};
