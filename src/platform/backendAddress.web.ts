import type { BackendAddress } from './backendAddress.types';

declare global {
  interface Window {
    /** Written into the page by whoever serves it: one build, any server. */
    __WENDRAL__?: BackendAddress;
  }
}

export const backendAddress: BackendAddress = window.__WENDRAL__ ?? {
  url: process.env.EXPO_PUBLIC_SUPABASE_URL ?? '',
  key: process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ?? '',
};
