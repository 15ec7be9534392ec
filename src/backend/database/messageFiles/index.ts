/** Files stored beside the database: sources of letters and content of attachments. Errors are logged, not thrown. */
export * from './readFiles';
export * from './removeFiles';
export * from './writeFiles';
