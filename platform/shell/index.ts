/**
 * Desktop integration for a Node.js program: windows with web pages, shown by an installed browser, dialogs, a tray icon,
 * notifications and printing. Call `claimInstance` for the data folder first, then `startShell`.
 */
export { claimInstance } from './claimInstance';
export { deferred } from './deferred';
export { pageScript } from './pageScript';
export { ShellError } from './ShellError';
export { showMessage } from './system/showMessage';
export { startShell } from './startShell';
export { userFolder } from './system/userFolder';
export type * from './types';
