import type { SyncStatInfo } from '../../types/syncProgress';

const counter = (current: number | undefined, total = 0): string => (total > 1 ? ` ${current}/${total}` : '');

/** Returns text such as "Полная синхронизация, Work 2/3, INBOX  4/10, проверка папки 12%". Empty if the sync has ended. */
export function progressText(info: SyncStatInfo): string {
  if (info.endOfSynchronization) return '';
  const { syncType, accountName, folderName, currentMessage = 0, messagesTotal } = info;
  return [
    `${syncType} синхронизация`,
    accountName && `, ${accountName}`,
    counter(info.curAccount, info.accountsTotal),
    folderName && `, ${folderName} `,
    counter(info.curFolder, info.foldersTotal),
    messagesTotal && `, проверка папки ${Math.floor((100 * currentMessage) / messagesTotal)}%`,
  ]
    .filter(Boolean)
    .join('');
}
