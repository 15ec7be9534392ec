export {
  clearAllMailAccountsErrorCount,
  clearMailAccountErrorCount,
  incrementMailAccountErrorCount,
} from './errorCounts';
