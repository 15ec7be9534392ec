/** The files beside the database: sources of letters and bodies of attachments. Nothing here throws. */
export * from './readFiles';
export * from './removeFiles';
export * from './writeFiles';
