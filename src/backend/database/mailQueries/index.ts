/** What the functions of the backend worker for mail ask of the store. */
export { getMailConnProfQuery, saveMailConnProfQuery } from './accountProfiles';
export { getFilteredPreviewCountQuery, getFilteredPreviewQuery } from './filteredLetters';
export { getAllMailFoldersQuery, getMessageContentByIdQuery } from './lettersAndFolders';
