import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{main,platform,src,test}/**/*.test.{ts,tsx}'],
    globalSetup: ['scripts/testSetup.mjs'],
    setupFiles: ['test/ownFolders.ts', 'test/patience.ts'],
    testTimeout: 300_000,
    hookTimeout: 300_000,
    // Whole programs and servers run side by side: on a busy machine each step may take its time.
    expect: { poll: { timeout: 60_000 } },
    pool: 'forks',
    // Code that still logs when its test file has ended would otherwise fail the run.
    disableConsoleIntercept: true,
  },
});
