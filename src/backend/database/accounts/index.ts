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
export {
  cleanResolvedMailingFileErrors,
  isfileRegisteredAsMailingFileError,
  registerUndeletedMailingFile,
} from './mailingFileErrors';
export { getActiveMailingSettings, saveMailingSettings, setMailProcessingRules } from './otherParams';
