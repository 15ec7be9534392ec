import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const modules = new Map<string, WebAssembly.Module>();

/** A new instance of wasm/NAME.wasm, which is compiled once for each thread. */
export function loadWasm<T extends object>(name: string): T {
  let module = modules.get(name);
  if (!module) {
    module = new WebAssembly.Module(readFileSync(findModule(name)));
    modules.set(name, module);
  }
  const abort = () => {
    throw new Error(`${name}.wasm has stopped`);
  };
  return new WebAssembly.Instance(module, { env: { abort } }).exports as T;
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
