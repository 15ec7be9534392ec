// Loaded into every process of a program under test: at a signal, the backend worker sends what the test has written.
import { readFileSync } from 'node:fs';

if (process.argv[1]?.endsWith('backendWorker.js')) {
  process.on('SIGUSR2', () => {
    for (const message of JSON.parse(readFileSync(process.env.WORKER_WORDS, 'utf8'))) process.send(message);
  });
}
