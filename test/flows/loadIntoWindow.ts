import { basename, join } from 'node:path';
import type { JSHandle, Page } from 'playwright-core';
import { build } from 'vite';

/** Bundles a module, runs it in the window of the started program and returns its exports. */
export async function loadIntoWindow<Module>(page: Page, source: string): Promise<JSHandle<Module>> {
  const name = `${basename(source).replace(/\.tsx?$/, '')}-${process.pid}`;
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    base: './',
    build: {
      target: 'chrome120',
      chunkSizeWarningLimit: 5000,
      outDir: join('dist', 'pages', 'test', name),
      rollupOptions: {
        input: source,
        preserveEntrySignatures: 'strict',
        output: { entryFileNames: 'entry.js' },
        onwarn: (warning, warn) => warning.code !== 'MODULE_LEVEL_DIRECTIVE' && warn(warning),
      },
    },
  });
  // A string, because the test runner would replace `import` in a function.
  return page.evaluateHandle<Module>(`import('./test/${name}/entry.js')`);
}
