// Starts the workstation without building it first. The desktop runs this file when the user opens a link.
require('./manyThreads.cjs');
void import('../dist/main.js');
