export {
  editMailFolderLocation,
  moveFolderToServer,
  removeMailFolder,
  saveMailFolder,
  setFolderFlags,
  setFolderPath,
  setMailFolders,
} from './changeFolders';
export {
  getAccountIdForAnyFolderId,
  getAccountIdForFolderId,
  getFolder,
  getFolderById,
  getFolderFlags,
  getFolderIdsByAccIdAndType,
  getFolderIdsByType,
  getFoldersForAccount,
  getMessageFolderFlags,
  getMessagesFolders,
  getServerFolder,
} from './findFolders';
export {
  messageGetLastUpdatedMessageId,
  messageGetModSeq,
  messageGetUidValidity,
  messageSetLastUpdatedMessageId,
  messageSetModSeq,
  messageSetUidValidity,
} from './syncState';
