import { FolderFlag } from '../../constants';
import { USUAL_SYNC_PERIOD } from '../../shared/mail/mailAccounts';
import { listSpecialFolders } from './accounts/listSpecialFolders';
import { repairGroupMembership } from './addressBooks/repairGroupMembership';
import { restoreContactDetails } from './contacts/ldapContacts';
import { joinRepeatedFolders } from './folders/joinRepeatedFolders';
import { repairDecryptedTexts } from './messages/repairDecryptedTexts';
import type { Store } from './Store';
import { COUNT_THREADS } from './threads/threadParams';

/** Finds letters by an index alone: their long texts are stored before these columns. */
const emptyIn = (column: string): string =>
  `id IN (SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE ${column} IS NULL)`;

/** Letters that were stored without any content because the connection broke while they were fetched. */
const IS_EMPTY = `("from" IS NULL OR "from" = '') AND coalesce("to", '') = '' AND coalesce(subject, '') = ''
  AND coalesce(cc, '') = '' AND coalesce(bcc, '') = ''
  AND trim(coalesce(plainText, '') || replace(coalesce(htmlBody, ''), '<p></p>', ''), char(9, 10, 13, 32)) = ''
  AND NOT EXISTS (SELECT 1 FROM Attachment WHERE previewId = Preview.id)`;

const IS_WITHOUT_FOLDER = `id IN (
  SELECT id FROM Preview INDEXED BY preview_by_thread_counts WHERE folderId <> 0 AND folderId NOT IN (SELECT id FROM Folder))`;

/** Letters in folders of a server whose UID there is unknown. */
const IS_UNPLACED = `localMessage = 0 AND id IN (
  SELECT id FROM Preview INDEXED BY preview_by_folder_and_uid
  WHERE folderId IN (SELECT id FROM Folder WHERE local = 0) AND (UID IS NULL OR UID = 0))`;

/** Whether `other` may be a second row of such a letter, and has its UID. */
const IS_PLACED_TWIN = `other.folderId = Preview.folderId AND (other.UID > 0 OR other.localMessage = 1)
  AND other.isEncrypted IS Preview.isEncrypted AND other.subject IS Preview.subject`;

/** Scanners send different files with the same words. */
const haveSameFiles = (...columns: readonly string[]): string => {
  const filesOf = (letter: string) =>
    `(SELECT json_group_array(file) FROM (
       SELECT json_array(${columns.join()}) AS file FROM Attachment WHERE previewId = ${letter}.id ORDER BY file))`;
  return `${filesOf('other')} = ${filesOf('Preview')}`;
};

/** The sizes of attachments may differ for a letter that was written here, and an encrypted one has them inside. */
const IS_NAMED_TWIN = `other.messageId = Preview.messageId AND Preview.messageId > ''
  AND substr(other.date, 1, 19) = substr(Preview.date, 1, 19) AND ${IS_PLACED_TWIN}
  AND what_is_written(other."from", other.subject, other.plainText)
    = what_is_written(Preview."from", Preview.subject, Preview.plainText)
  AND (Preview.isEncrypted = 1 OR ${haveSameFiles('filename')})`;

/** Only the first row of a sent letter names its hidden recipients, and who has received and read it. */
const ONLY_IN_FIRST_ROW = [
  'bcc',
  'enableDeliveryReport',
  'recipientsOfDeliveryReport',
  'enableReadReport',
  'recipientsOfReadReport',
];

/** Contacts from cards had "ООО «Ромашка»;Отдел продаж" as their organisation, and "ООО «Ромашка»;" without a department. */
const divideOrganizations = (table: string): string =>
  `UPDATE ${table} SET organization = substr(organization, 1, instr(organization, ';') - 1),
     organizationUnit = replace(trim(substr(organization, instr(organization, ';')), ';'), ';', ' / ')
   WHERE organization LIKE '%;%' AND organization NOT LIKE '%; %' AND coalesce(organizationUnit, '') = ''`;

/** What earlier versions have stored wrongly, in the order in which it is put right: later steps build on earlier ones. */
const MENDS: readonly (string | ((store: Store) => void))[] = [
  repairDecryptedTexts,
  restoreContactDetails,
  // A UID of a letter that is kept only here now means that the server still has a copy.
  'UPDATE Preview SET UID = 0 WHERE localMessage = 1 AND UID <> 0',
  // Attachments of encrypted letters are counted when they are read. Otherwise all of them would be opened before the next new letter.
  `UPDATE Preview SET containAttachments = 0 WHERE isEncrypted = 1 AND ${emptyIn('containAttachments')}`,
  // Queries would not find rows with an empty switch.
  `UPDATE Preview SET localMessage = 0 WHERE ${emptyIn('localMessage')}`,
  `UPDATE Preview SET isReport = 0 WHERE ${emptyIn('isReport')}`,
  'UPDATE MailAccount SET inactive = 0 WHERE inactive IS NULL',
  'UPDATE Folder SET local = 0 WHERE local IS NULL',
  // The account form shows this period for accounts without one.
  `UPDATE MailAccount SET syncPeriod = ${USUAL_SYNC_PERIOD} WHERE syncPeriod IS NULL`,

  // The server has the real letter, which would never be fetched.
  `DELETE FROM Preview WHERE ${IS_EMPTY} AND localMessage <> 1`,
  `UPDATE Preview SET popUID = NULL WHERE ${IS_EMPTY}`,

  // Where a server did not report the UID of a sent or moved letter, the letter was fetched again as a second one.
  ...ONLY_IN_FIRST_ROW.map(
    (column) =>
      `UPDATE Preview AS other INDEXED BY preview_by_messageid SET ${column} = Preview.${column}
       FROM (SELECT * FROM Preview WHERE ${IS_UNPLACED}) AS Preview
       WHERE (other.${column} IS NULL OR other.${column} < Preview.${column}) AND ${IS_NAMED_TWIN}`,
  ),
  `DELETE FROM Preview WHERE ${IS_UNPLACED}
     AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_messageid WHERE ${IS_NAMED_TWIN})`,
  // A letter without a Message-ID got a new made-up one each time. Encrypted ones cannot be compared.
  `DELETE FROM Preview WHERE ${IS_UNPLACED} AND instr(messageId, '@') = 0 AND isEncrypted IS NOT 1
     AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_folder_and_date
       WHERE other.date = Preview.date AND instr(other.messageId, '@') = 0 AND ${IS_PLACED_TWIN}
         AND other."from" IS Preview."from" AND other."to" IS Preview."to"
         AND other.plainText IS Preview.plainText AND other.htmlBody IS Preview.htmlBody
         AND ${haveSameFiles('filename', 'size')})`,
  // The next synchronisation looks for the others. A letter that no server has is kept here, so that it can be moved and deleted.
  `INSERT OR IGNORE INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE ${IS_UNPLACED}`,

  // Letters that were sent encrypted and are kept openly were not marked as encrypted: they would be forwarded unencrypted. Rules
  // may have moved them to any folder.
  `UPDATE Preview SET isEncrypted = 1, decryptStatus = 1
   WHERE isEncrypted = 0 AND id IN (
     SELECT id FROM Preview INDEXED BY preview_by_from_and_folder
     WHERE folderId IN (SELECT id FROM Folder WHERE flags & ${FolderFlag.FolderFlagSentMail})
       OR EXISTS (SELECT 1 FROM MailAccount WHERE email > '' AND instr(Preview."from", email) > 0))
     AND EXISTS (SELECT 1 FROM Message WHERE previewId = Preview.id AND is_sealed_source(contentPath, content))`,
  // The signer of a letter was stored with all letters of its Message-ID, which a forger chooses. They are checked again when opened.
  `UPDATE Preview SET signerCert = NULL
   WHERE id IN (SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE isSigned = 1)
     AND (messageId, folderId) IN (
       SELECT messageId, folderId FROM Preview INDEXED BY preview_by_thread_counts GROUP BY messageId, folderId HAVING count(*) > 1)`,

  // A letter that a rule had moved into another account's local folder kept its account, and would be removed with it.
  `UPDATE Preview SET accountId = (SELECT accountId FROM Folder WHERE id = folderId)
   WHERE localMessage = 1 AND id IN (
     SELECT letter.id FROM Folder CROSS JOIN Preview AS letter INDEXED BY preview_by_folder_and_date ON letter.folderId = Folder.id
     WHERE letter.accountId IS NOT Folder.accountId)`,
  // Local letters whose folder was deleted are shown among the saved ones.
  `UPDATE Preview SET folderId = 0
   WHERE localMessage = 1 AND accountId IN (SELECT id FROM MailAccount) AND ${IS_WITHOUT_FOLDER}`,
  // The letters of removed accounts stayed, and their thread ids were given to letters of other accounts.
  `UPDATE Preview SET threadId = 0 WHERE threadId > 0 AND ${IS_WITHOUT_FOLDER}`,
  joinRepeatedFolders,

  // Two processes could thread letters at once. A letter whose thread is deleted would be in no list.
  `UPDATE Preview SET threadId = NULL WHERE id IN (
     SELECT id FROM Preview INDEXED BY preview_by_thread_counts
     WHERE threadId > 0 AND threadId NOT IN (SELECT id FROM Thread))`,
  'DELETE FROM Thread WHERE NOT EXISTS (SELECT 1 FROM Preview WHERE threadId = Thread.id)',
  // Each copy of a read letter reduced the count of unread ones, and the last letter of a thread could be a deleted one.
  COUNT_THREADS,
  // Conversations stayed in folders that had none of their letters any more, or were there twice.
  'DELETE FROM ThreadByFolder',
  `INSERT INTO ThreadByFolder (threadId, folderId)
   SELECT DISTINCT threadId, folderId FROM Preview INDEXED BY preview_by_thread_counts WHERE threadId > 0`,

  ...['local_contacts', 'CardDavContact'].map(divideOrganizations),
  listSpecialFolders,
  repairGroupMembership,
  // The time stamps of directories came from this computer's clock or from another directory, so that some people were never fetched.
  // Without any stamp, people who have left the directory would be deleted here, too.
  `UPDATE tblLdapFolders SET lastUpdate = '19700101000000.0Z' WHERE lastUpdate > ''`,
];

/** Puts right what earlier versions have stored wrongly. To be run once on a file, in a transaction. */
export function mendEarlierData(store: Store): void {
  for (const mend of MENDS)
    if (typeof mend === 'string') store.run(mend);
    else mend(store);
}
