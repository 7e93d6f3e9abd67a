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
  appearance: 'ovu.appearance.theme',
  chatTextSize: 'ovu.appearance.chatTextSize',
  accent: 'ovu.appearance.accent',
};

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
    keep(KEYS.appearance, appearance);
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
const stored = (key: string): Promise<string | null> =>
  secureStore.getItemAsync(key).catch(() => null);

export async function loadStoredAppearance(): Promise<void> {
  const appearance = await stored(KEYS.appearance);
  if (isAppearance(appearance)) useAppearanceStore.setState({ appearance });
}

export async function loadStoredAccent(): Promise<void> {
  const accentKey = await stored(KEYS.accent);
  if (accentKey) useAppearanceStore.setState({ accentKey });
}

export async function loadStoredChatTextSize(): Promise<void> {
  const chosen = await stored(KEYS.chatTextSize);
  const size = CHAT_TEXT_SIZES.find(({ value }) => value === chosen);
  if (size) useAppearanceStore.setState({ chatTextSize: size.value });
}
