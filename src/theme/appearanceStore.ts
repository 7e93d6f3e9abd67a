import { create } from 'zustand';

import { secureStore } from '../platform/secureStore';
import { DEFAULT_ACCENT_KEY } from './themes';

export type Appearance = 'light' | 'dark' | 'system';

export const isAppearance = (value: unknown): value is Appearance =>
  value === 'light' || value === 'dark' || value === 'system';

export const CHAT_TEXT_SIZES = [
  { value: 'small', label: 'Small', scale: 0.875 },
  { value: 'medium', label: 'Medium', scale: 1 },
  { value: 'large', label: 'Large', scale: 1.15 },
  { value: 'xlarge', label: 'Extra large', scale: 1.3 },
] as const;

export type ChatTextSize = (typeof CHAT_TEXT_SIZES)[number]['value'];

// Choices of this phone, whichever account is in use.
const KEYS = {
  chatTextSize: 'ovu.appearance.chatTextSize',
  accent: 'ovu.appearance.accent',
};

export const APPEARANCE_KEY = 'ovu.appearance.theme';
/** Light or dark follows the account: each that the phone holds has its own. */
let ownAppearanceKey = APPEARANCE_KEY;

type AppearanceState = {
  appearance: Appearance;
  chatTextSize: ChatTextSize;
  accentKey: string;
  setAppearance: (appearance: Appearance) => void;
  setChatTextSize: (size: ChatTextSize) => void;
  setAccentKey: (key: string) => void;
};

/** A choice that can't be written still holds until the next start. */
function keep(key: string, value: string) {
  secureStore.setItemAsync(key, value).catch((error: unknown) => {
    console.warn(`[appearance] Could not keep ${key}:`, error);
  });
}

export const useAppearanceStore = create<AppearanceState>()((set, get) => ({
  appearance: 'system',
  chatTextSize: 'medium',
  accentKey: DEFAULT_ACCENT_KEY,
  setAppearance: (appearance) => {
    if (appearance === get().appearance) return;
    set({ appearance });
    keep(ownAppearanceKey, appearance);
  },
  setChatTextSize: (chatTextSize) => {
    set({ chatTextSize });
    keep(KEYS.chatTextSize, chatTextSize);
  },
  setAccentKey: (accentKey) => {
    set({ accentKey });
    keep(KEYS.accent, accentKey);
  },
}));

export const chatTextScaleOf = (value: string): number =>
  CHAT_TEXT_SIZES.find((size) => size.value === value)?.scale ?? 1;

/** What sizes of message texts are multiplied with. */
export const useChatTextScale = (): number =>
  useAppearanceStore((state) => chatTextScaleOf(state.chatTextSize));

/** An unreadable choice counts as none: the start must not fail for it. */
function stored(key: string): string | null {
  try {
    return secureStore.getItem(key);
  } catch {
    return null;
  }
}

/** At once, because the first frame is drawn with it. */
export function loadStoredAppearance(key: string): void {
  ownAppearanceKey = key;
  const appearance = stored(key);
  if (isAppearance(appearance)) useAppearanceStore.setState({ appearance });
}

/** It goes with the account that chose it. */
export async function forgetAppearance(key: string): Promise<void> {
  if (key === ownAppearanceKey)
    useAppearanceStore.setState({ appearance: 'system' });
  await secureStore.deleteItemAsync(key);
}

export function loadStoredAccent(): void {
  const accentKey = stored(KEYS.accent);
  if (accentKey) useAppearanceStore.setState({ accentKey });
}

export function loadStoredChatTextSize(): void {
  const chosen = stored(KEYS.chatTextSize);
  const size = CHAT_TEXT_SIZES.find(({ value }) => value === chosen);
  if (size) useAppearanceStore.setState({ chatTextSize: size.value });
}
