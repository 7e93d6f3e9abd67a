import { defineConfig } from 'vitest/config';

import { patience } from './test/patience.mts';

export default defineConfig({
  resolve: {
    // A module's Node variant wins over its browser variant, that over the phone's.
    extensions: [
      '.node.ts',
      '.web.tsx',
      '.web.ts',
      '.web.js',
      '.tsx',
      '.ts',
      '.mjs',
      '.js',
      '.json',
    ],
    alias: [{ find: /^react-native$/, replacement: 'react-native-web' }],
  },
  define: { __DEV__: 'false', 'process.env.EXPO_OS': '"web"' },
  test: {
    include: ['{src,backend,supabase,test,scripts}/**/*.test.{ts,tsx}'],
    globalSetup: ['./test/globalSetup.ts'],
    setupFiles: ['./test/setup.ts'],
    pool: 'forks',
    // Most of the time would go by with processes that load the same again.
    isolate: false,
    ...patience,
    server: { deps: { inline: [/expo/, /react-native/] } },
  },
});
