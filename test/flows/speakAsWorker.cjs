// Loaded into every process of a program under test: at a signal, the backend worker sends what the test has written.
const { existsSync, readFileSync, rmSync } = require('node:fs');

if (process.argv[1]?.endsWith('backendWorker.js')) {
  const words = process.env.WORKER_WORDS;
  process.on('SIGUSR2', () => {
    if (!existsSync(words)) return;
    for (const message of JSON.parse(readFileSync(words, 'utf8'))) process.send(message);
    rmSync(words);
  });
}
