import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{main,platform,src,test}/**/*.test.{ts,tsx}'],
    globalSetup: ['scripts/testSetup.mjs'],
    setupFiles: ['test/ownFolders.ts', 'test/patience.ts'],
    testTimeout: 300_000,
    hookTimeout: 300_000,
    // The tests start whole programs and servers in parallel, so each step may be slow on a busy computer.
    expect: { poll: { timeout: 60_000 } },
    pool: 'forks',
    // Code that still logs when its test file has ended would otherwise fail the run.
    disableConsoleIntercept: true,
  },
});
