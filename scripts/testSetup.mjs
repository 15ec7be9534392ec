// Builds the WebAssembly modules before each test run, because not every run is started with `npm test`.
export { buildWasm as setup } from './build.mjs';
