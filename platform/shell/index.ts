/**
 * The desktop for a Node.js program: windows whose pages a browser on this machine shows, dialogs, tray,
 * notifications, printing. First `claimInstance` for the data folder, then `startShell`.
 */
export { claimInstance } from './claimInstance';
export { deferred } from './deferred';
export { pageScript } from './pageScript';
export { ShellError } from './ShellError';
export { showMessage } from './system/showMessage';
export { startShell } from './startShell';
export { userFolder } from './system/userFolder';
export type * from './types';
