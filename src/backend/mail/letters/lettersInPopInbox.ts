import { dataBase } from '../../singletons';

/** The letters that the server of a POP3 account should have: such servers have an inbox and nothing else. */
export function lettersInPopInbox(accountId: number, previewIds: readonly number[]): number[] {
  if (dataBase.getMailAccount(accountId).incomeProtocol !== 'pop') return [];
  const inboxes = dataBase.getFolderIdsByType({ Inbox: true }, accountId);
  const places = dataBase.getMessagePlaces(previewIds);
  return previewIds.filter((id) => {
    const place = places.get(id);
    return place && place.localMessage !== 1 && inboxes.includes(place.folderId);
  });
}
