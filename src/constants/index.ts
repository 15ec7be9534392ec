/**
 * Constants for pages and processes. `paths.ts` is not exported here, because it needs Node.js: pages get the paths from the main
 * process.
 */
export * from './addressBooks';
export * from './appearance';
export * from './build';
export * from './cadesTypes';
export * from './connectionType';
export * from './certificateNames';
export * from './globalOptions';
export * from './mailFlags';
export * from './mailFooters';
export * from './time';
