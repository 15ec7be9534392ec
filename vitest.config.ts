import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{main,platform,src,test}/**/*.test.{ts,tsx}'],
    globalSetup: ['scripts/testSetup.mjs'],
    setupFiles: ['test/ownFolders.ts'],
    testTimeout: 30_000,
    hookTimeout: 60_000,
    pool: 'forks',
  },
});
