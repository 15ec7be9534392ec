export { buildThreads } from './buildThreads';
export {
  addMessageToThread,
  createSingleMessageThread,
  mergeThreads,
  removeMessageFromThread,
} from './changeThreads';
export { buildThreadByIdAndAccount, getCopiesOfThreads, getThreadById } from './findThreads';
export { updateThreadContacts, updateThreadFolders } from './threadLinks';
export { threadMessage } from './threadMessage';
export { updateLocalCount, updateThreadParamsById, updateUreadCount } from './threadParams';
