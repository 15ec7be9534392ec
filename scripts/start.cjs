// npm start: allows more threads for file access, then runs start.mjs.
require('./manyThreads.cjs');
void import('./start.mjs');
