export {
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
  getPreviewIdByAttachmentCid,
  getSignInlineAttach,
  saveDraftInlineAttachments,
  saveMessageDraftInlineAttach,
  saveMessageInlineAttach,
  saveSignInlineAttach,
} from './inlineImages';
export {
  clearDecryptedAttachesCache,
  findAttachmentByPath,
  getAttachesInfo,
  getMailAttachmentsCount,
  getMessageAttachments,
  getMessageAttachmentsFilenames,
  updateMsgAttachCount,
} from './readAttachments';
export { saveAttachment } from './saveAttachment';
