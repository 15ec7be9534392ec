/** Constants that pages and processes share. Paths stand apart in `paths.ts`: a page gets them from the main process. */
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
