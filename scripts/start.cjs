// npm start
require('./manyThreads.cjs');
void import('./start.mjs');
