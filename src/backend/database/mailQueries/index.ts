/** Queries for the mail functions of the backend worker. */
export { getMailConnProfQuery, saveMailConnProfQuery } from './accountProfiles';
export { getFilteredPreviewCountQuery, getFilteredPreviewQuery } from './filteredLetters';
export { getAllMailFoldersQuery, getMessageContentByIdQuery } from './lettersAndFolders';
