export * from './addressBooks/contactStatements';
export type { DataBaseOptions } from './Connection';
export { DataBase } from './DataBase';
export { cleanEmptyAttachmentsFolders, cleanEmptyMessagesFolders } from './messageFiles';
export {
  disownLog,
  removeWalOwnerNote,
  isOtherFile,
  assignNewFileNumber,
  quarantineForeignWal,
} from './walOwnership';
export { OpenError } from './OpenError';
export { forgetOpened, isDatabaseFileReplaced, noteOpened } from './openedFile';
export { runDbQuery } from './runDbQuery';
export { upgradeIfOlder } from './upgradeIfOlder';
export * from './versions';
