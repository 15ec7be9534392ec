export { getMsgInfo, getReferences } from '../letterInfo';
export { messageUpdateFlagsIfChanged, saveFlagsIntoDatabase, setMessageIsLocal } from './changeFlags';
export {
  getMessageInfoByUid,
  getMessageIsLocal,
  getMessagePreviewInfoById,
  getMessagePreviewMoveInfoById,
  getMessagesInfo,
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
export { messageSave } from './messageSave';
export { moveMessage } from './moveMessage';
export {
  checkMessageByPopUID,
  findMessageByPopUID,
  getMessageDateByPopUID,
  getPOP3MessageUIDs,
} from './popMessages';
export { messageClearFolderData, messageRemove, messageRemoveByUid, removeMessages } from './removeMessages';
export { messageSigningCertificateSave, updateDecryptResult, updateVerifyResult } from './smimeResults';
export { deleteMessages, getMessageByPreviewId, getSourceMessage, saveSourceMessage } from './sources';
