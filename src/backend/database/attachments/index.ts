export {
  clearDecryptedAttachesCache,
  deleteAttachment,
  deleteAttachments,
  deleteAttachmentsAsync,
  removeMessageInlineAttach,
} from './deleteAttachments';
export { getMailAttachmentsList } from './getMailAttachmentsList';
export {
  getAllMessageCids,
  getInlineAttachmentByCid,
  getMessageInlineAttach,
  getSignInlineAttach,
  saveDraftInlineAttachments,
  saveMessageDraftInlineAttach,
  saveMessageInlineAttach,
  saveSignInlineAttach,
} from './inlineImages';
export {
  findAttachmentByPath,
  getAttachesInfo,
  getMailAttachmentsCount,
  getMessageAttachments,
  getMessageAttachmentsFilenames,
} from './readAttachments';
export {
  addFiledAttachments,
  rememberDecrypted,
  saveAttachment,
  saveAttachments,
  restoreAttachmentId,
  updateMsgAttachCount,
} from './saveAttachment';
