export { getMsgInfo, getReferences } from '../letterInfo';
export {
  messageUpdateFlagsIfChanged,
  saveAllFlagsIntoDatabase,
  saveFlagsIntoDatabase,
  setMessageIsLocal,
  updateFlagsIfChanged,
} from './changeFlags';
export {
  getDrafts,
  getDraftsByMessageId,
  getSentCopy,
  getSentDrafts,
  getMessageInfoByUid,
  getMessageIsLocal,
  getMessagePreviewInfoById,
  getMessagePreviewMoveInfoById,
  getLettersByMessageId,
  getMessagesInfo,
  getMovedLetter,
  getPopUidById,
  getPreviewById,
  getPreviewFlags,
  getPreviewId,
  getPreviewUidFolderAndAccount,
  getUid,
  getUidById,
  isMessageExistsByUid,
  messageIdByUid,
  previewIdByUid,
} from './findMessages';
export {
  beginAttachmentsToSave,
  forgetAttachmentsToSave,
  getAttachmentsToSave,
  getFoldersToSaveTo,
  noteAttachmentsToSave,
} from './attachmentsToSave';
export { forgetRuleLetter, isRuleLetterSent, noteRuleLetter } from './ruleLetters';
export { forgetRetry, getDueRetries, retryLater } from './ruleRetries';
export { addLettersForRules, beginRules, endRules, getLettersForRules } from './lettersForRules';
export {
  beginSending,
  endSending,
  forgetHiddenCopy,
  markAsSubmitted,
  noteHiddenCopies,
  takeInterruptedSends,
} from './handedOverDrafts';
export { messageSave, saveMessages } from './messageSave';
export { isDriveUnmounted } from './isDriveUnmounted';
export { moveMessage, moveMessages } from './moveMessage';
export { retirePopUids } from './lostPopUids';
export {
  checkMessageByPopUID,
  getMessageDateByPopUID,
  getMessageIdsByPopUid,
  getKeptPopMessages,
  getPOP3MessageUIDs,
  getPopLettersWithoutSource,
  hasCopyOnPopServer,
  hasOnlyCopies,
  keepOnlyCopies,
  rememberIfOnlyCopy,
  rememberPopUids,
  setNewPopUids,
} from './popMessages';
export { messageClearFolderData, messageRemove, messageRemoveByUid, removeMessages } from './removeMessages';
export {
  forgetReplacedDraft,
  getReplacedDrafts,
  isDraftOnItsWay,
  isKeptElsewhere,
  isReplacedDraft,
  setReplacedDraftUid,
  replaceDraft,
} from './replacedDrafts';
export {
  getSignedLetters,
  getSigners,
  getSignersJudgedAt,
  messageSigningCertificateSave,
  noteSignersJudged,
  updateDecryptResult,
  updateVerifyResult,
} from './smimeResults';
export {
  deleteMessages,
  getMessageByPreviewId,
  getSourceFile,
  getSourceMessage,
  getSourceSize,
  saveSourceMessage,
} from './sources';
export { forgetUnsentFlags, getUnsentFlags, getUnsentFlagsOf } from './unsentFlags';
export {
  postponeUpload,
  getUnfiledMessages,
  isSentLetterUnfiled,
  isUnfiled,
  markAsFiled,
  markAsUnfiled,
} from './unfiledMessages';
export {
  findMovingMessages,
  getMessagePlaces,
  getKeptMessages,
  getMessagesByUids,
  getUnfinishedMessages,
  getUnsettledMessage,
  getUnsettledMessages,
  markAsKeptHere,
  markAsMoving,
  markAsOnServer,
  markAsSettled,
  setFoundUid,
  keepUntilFound,
} from './unsettledMessages';
