import { readFileSync } from 'node:fs';
import { builtFile } from '../../threads/builtFile';

const modules = new Map<string, WebAssembly.Module>();

/** Returns the exports of a new instance of wasm/NAME.wasm. Each thread compiles the module only once. */
export function loadWasm<T extends object>(name: string): T {
  let module = modules.get(name);
  if (!module) {
    module = new WebAssembly.Module(readFileSync(builtFile(`wasm/${name}.wasm`)));
    modules.set(name, module);
  }
  const abort = () => {
    throw new Error(`${name}.wasm has stopped`);
  };
  return new WebAssembly.Instance(module, { env: { abort } }).exports as T;
}
