// Raises the number of threads for file access from 4 to 64, because each access to an unreachable network drive blocks one.
// Node.js reads the number when the first module is imported, so require this file before any import.
const { spawnSync } = require('node:child_process');

if (!process.env.UV_THREADPOOL_SIZE) {
  process.env.UV_THREADPOOL_SIZE = '64';
  // On Windows, the variable only takes effect if it is set before the process starts.
  if (process.platform === 'win32') {
    const { status } = spawnSync(process.execPath, process.argv.slice(1), { stdio: 'inherit' });
    process.exit(status ?? 1);
  }
}
