// Opens the workstation as it was built: what the desktop runs for a link.
require('./manyThreads.cjs');
void import('../dist/main.js');
