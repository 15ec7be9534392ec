import { basename, join } from 'node:path';
import { build } from 'vite';

/**
 * Bundles a module, so that a test can start it as a process of its own; gives the path of the result. It lies in
 * dist/, from where npm packages are found.
 */
export async function bundled(source: string): Promise<string> {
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
