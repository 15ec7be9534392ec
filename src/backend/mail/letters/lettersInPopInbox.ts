import { dataBase } from '../../singletons';

/**
 * Returns the letters that the POP3 server should have: those in the inbox, which is its only folder, except letters that are
 * stored only on this device. Returns none for IMAP accounts.
 */
export function lettersInPopInbox(accountId: number, previewIds: readonly number[]): number[] {
  if (dataBase.getMailAccount(accountId).incomeProtocol !== 'pop') return [];
  const inboxes = dataBase.getFolderIdsByType({ Inbox: true }, accountId);
  const places = dataBase.getMessagePlaces(previewIds);
  return previewIds.filter((id) => {
    const place = places.get(id);
    return place && place.localMessage !== 1 && inboxes.includes(place.folderId);
  });
}
