export { deleteMailAccount } from './deleteMailAccount';
export {
  clearAllMailAccountsErrorCount,
  clearMailAccountErrorCount,
  incrementMailAccountErrorCount,
} from './errorCounts';
export {
  containsArchivedMessages,
  getActiveMailAccounts,
  getMailAccount,
  getMailAccounts,
  getSaveDecryptContent,
} from './findAccounts';
export { getMessageSignatureById } from './getMessageSignatureById';
export {
  cleanResolvedMailingFileErrors,
  isfileRegisteredAsMailingFileError,
  registerUndeletedMailingFile,
} from './mailingFileErrors';
export { beginMailing, endMailing, getMailingsUnderWay, isMailingUnderWay } from './mailingsUnderWay';
export {
  getActiveMailingSettings,
  getOtherParams,
  getWaitingMailings,
  saveMailingSettings,
  setMailDefaultFoldersOtherParams,
  setMailProcessingRules,
} from './otherParams';
export { isWatchedDriveDisconnected } from './isWatchedDriveDisconnected';
