// Node.js has 4 threads for files and names, and a file on a silent network drive holds one until the drive answers. Their
// number is read once, when the first module is imported: whoever starts the program requires this file before.
const { spawnSync } = require('node:child_process');

if (!process.env.UV_THREADPOOL_SIZE) {
  process.env.UV_THREADPOOL_SIZE = '64';
  // There a process reads what it was started with.
  if (process.platform === 'win32') {
    const { status } = spawnSync(process.execPath, process.argv.slice(1), { stdio: 'inherit' });
    process.exit(status ?? 1);
  }
}
