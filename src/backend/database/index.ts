export * from './addressBooks/contactStatements';
export type { DataBaseOptions } from './Connection';
export { DataBase } from './DataBase';
export { cleanEmptyAttachmentsFolders, cleanEmptyMessagesFolders } from './messageFiles';
export { endNote, renumber, setForeignLogAside } from './logOwner';
export { OpenError } from './OpenError';
export { runDbQuery } from './runDbQuery';
export { upgradeIfOlder } from './upgradeIfOlder';
export * from './versions';
