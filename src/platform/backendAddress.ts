import type { BackendAddress } from './backendAddress.types';

/** Settings of the build. */
export const backendAddress: BackendAddress = {
  url: process.env.EXPO_PUBLIC_SUPABASE_URL ?? '',
  key: process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY ?? '',
};
