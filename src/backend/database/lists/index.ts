export {
  getLocalMessagesCount,
  getLocalThreadsCount,
  getMailCounts,
  getMessagesCount,
  getMessagesUnread,
  getReportsCount,
  getReportsUnread,
  getThreadsCount,
  getThreadsUnread,
} from './counts';
export { getAccountIncomeMsgIds, getLocalMessages, getMessages, getReports } from './messageLists';
export { getCopies } from './repeated';
export { getLocalThreads, getThreads } from './threadLists';
