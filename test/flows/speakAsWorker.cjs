// Loaded into each process of the program under test. On SIGUSR2, the backend worker sends the messages in the file WORKER_WORDS.
const { existsSync, readFileSync, rmSync } = require('node:fs');

if (process.argv[1]?.endsWith('backendWorker.js')) {
  const words = process.env.WORKER_WORDS;
  process.on('SIGUSR2', () => {
    if (!existsSync(words)) return;
    for (const message of JSON.parse(readFileSync(words, 'utf8'))) process.send(message);
    rmSync(words);
  });
}
