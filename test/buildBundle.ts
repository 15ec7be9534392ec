import { basename, join } from 'node:path';
import { build } from 'vite';

/**
 * Bundles a module, so that a test can start it in a separate process. Returns the path of the bundle, which is in `dist` so that
 * Node.js finds the npm packages of the project.
 */
export async function buildBundle(source: string): Promise<string> {
  const name = basename(source, '.ts');
  const outDir = join(import.meta.dirname, '..', 'dist', 'test', `${name}-${process.pid}`);
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      ssr: source,
      target: 'node20',
      outDir,
      minify: false,
      rollupOptions: { output: { format: 'es', entryFileNames: `${name}.js` } },
    },
  });
  return join(outDir, `${name}.js`);
}
