import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{main,platform,src,test}/**/*.test.{ts,tsx}'],
    globalSetup: ['scripts/testSetup.mjs'],
    setupFiles: ['test/ownFolders.ts', 'test/patience.ts'],
    testTimeout: 120_000,
    hookTimeout: 120_000,
    pool: 'forks',
    // Whole programs and servers run side by side: on a busy machine one may miss its moment.
    retry: 1,
  },
});
