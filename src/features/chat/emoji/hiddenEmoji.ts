/** Offered nowhere. Held without the variation selector that some end in. */
const HIDDEN = new Set([
  // Flags
  '🇮🇱',
  '🏳\u200d🌈',
  '🏳\u200d⚧',
  // Religious symbols and places of worship
  ...'🕉 ✡ ☸ ☯ 🕎 🔯 🪯 🛕 🕍 ⛩'.split(' '),
  // Japanese sign buttons
  ...'🈁 🈂 🈚 🈯 🈲 🈳 🈴 🈵 🈶 🈷 🈸 🈹 🈺 🉐 🉑 ㊗ ㊙'.split(' '),
]);

export const isHiddenEmoji = (emoji: string): boolean =>
  HIDDEN.has(emoji.replace(/\ufe0f/g, ''));
