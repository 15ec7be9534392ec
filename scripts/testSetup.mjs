// Before a test run that was not started by npm test: the WebAssembly modules as their sources are now.
export { buildWasm as setup } from './build.mjs';
