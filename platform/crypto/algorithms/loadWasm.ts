import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

type Exports = Record<string, WebAssembly.ExportValue>;

const loaded = new Map<string, Exports>();

/** The exports of wasm/NAME.wasm; compiled and started once for each thread. */
export function loadWasm<T extends object>(name: string): T {
  let exports = loaded.get(name);
  if (!exports) {
    const module = new WebAssembly.Module(readFileSync(findModule(name)));
    const abort = () => {
      throw new Error(`${name}.wasm has stopped`);
    };
    exports = new WebAssembly.Instance(module, { env: { abort } }).exports as Exports;
    loaded.set(name, exports);
  }
  return exports as T;
}

/** Beside the bundled code in dist/, or in the dist/ of the source tree. */
function findModule(name: string): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  for (;;) {
    for (const sub of ['wasm', 'dist/wasm']) {
      const path = join(folder, sub, `${name}.wasm`);
      if (existsSync(path)) return path;
    }
    const parent = dirname(folder);
    if (parent === folder) throw new Error(`${name}.wasm is missing: run node scripts/build.mjs`);
    folder = parent;
  }
}
