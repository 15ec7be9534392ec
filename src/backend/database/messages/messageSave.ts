import { storedJson } from '../../../shared/storedJson';
import type { MessagePreview, PreviewRow } from '../../../types/messagePreview';
import type { PkiItem } from '../../../types/pkiItem';
import { messageOf } from '../../failure';
import { getFolder } from '../folders/findFolders';
import { messageGetUidValidity } from '../folders/syncState';
import { removeMessagesFiles } from '../messageFiles';
import { newId } from '../newId';
import { hasRow, insertRow, saveRow } from '../statements';
import type { Store } from '../Store';
import { ThreadChanges } from '../threads/ThreadChanges';
import { trySavepoint } from '../trySavepoint';
import { messageSigningCertificateSave } from './smimeResults';
import { writeSourceFile, keepFileIfStored, replaceSource } from './sources';
import { markAsUnfiled } from './unfiledMessages';

/** Columns that `messageSave` writes. The others are written with conversations, attachments and signature checks. */
const COLUMNS = [
  'date',
  'sender',
  'subject',
  'from',
  'replyTo',
  'to',
  'cc',
  'bcc',
  'messageId',
  'inReplyTo',
  'folderId',
  'UID',
  'popUID',
  'plainText',
  'htmlBody',
  'accountId',
  'tag',
  'allFlags',
  'isSigned',
  'verifyStatus',
  'signingTime',
  'verifyTime',
  'isEncrypted',
  'decryptStatus',
  'enableDeliveryReport',
  'enableReadReport',
  'recipientsOfDeliveryReport',
  'recipientsOfReadReport',
  'sendReadReceipt',
  'localMessage',
  'isReport',
] as const satisfies (keyof PreviewRow)[];

/**
 * Stores a letter with its source, references and signer. Returns its id, or 0 if it has no source. With `isDraft`, overwrites
 * the stored version of the draft. Once the promise resolves, the letter survives a crash, so the server may delete its copy.
 */
export async function messageSave(store: Store, preview: MessagePreview, isDraft: boolean): Promise<number> {
  const filed = await fileLetter(store, preview, isDraft);
  return keepFileIfStored(filed?.contentPath, () =>
    store.transaction(() => putLetter(store, preview, isDraft, filed)),
  );
}

/** Letters per transaction. Storing them together is several times as fast as one by one. */
const LETTERS_AT_ONCE = 50;

/** Stores more data of a letter in the same transaction. `place` is the index of the letter in the list. */
export type Complete = (previewId: number, place: number) => void;

/**
 * Stores letters from a server like `messageSave`, and adds them to their conversations. If one fails, the others are still
 * stored.
 */
export async function saveMessages(
  store: Store,
  previews: readonly MessagePreview[],
  complete?: Complete,
): Promise<PromiseSettledResult<number>[]> {
  const results: PromiseSettledResult<number>[] = [];
  for (let start = 0; start < previews.length; start += LETTERS_AT_ONCE) {
    const some = previews.slice(start, start + LETTERS_AT_ONCE);
    const filed = await Promise.allSettled(some.map((preview) => fileLetter(store, preview, false)));
    const stored = putLetters(store, some, filed, (id, place) => complete?.(id, start + place));
    const unused = filed.map((file, index) =>
      file.status === 'fulfilled' && stored[index]!.status === 'rejected' ? file.value?.contentPath : '',
    );
    await removeMessagesFiles(unused);
    results.push(...stored);
  }
  return results;
}

type Filed = Awaited<ReturnType<typeof fileLetter>>;

function putLetters(
  store: Store,
  previews: readonly MessagePreview[],
  files: readonly PromiseSettledResult<Filed>[],
  complete: Complete,
): PromiseSettledResult<number>[] {
  const threads = new ThreadChanges(store);
  const put = (place: number, filed: Filed, isThreaded: boolean): PromiseSettledResult<number> =>
    trySavepoint(store, () => {
      const preview = previews[place]!;
      const id = putLetter(store, preview, false, filed);
      if (isThreaded && id && !preview.isReport) threads.join(id);
      complete(id, place);
      return id;
    });
  try {
    return store.transaction(() => {
      const stored = files.map((file, place) => {
        if (file.status === 'rejected') return file;
        const whole = put(place, file.value, true);
        // If the letter cannot be added to its conversation, store it without one, so that it is not lost.
        return whole.status === 'fulfilled' ? whole : put(place, file.value, false);
      });
      threads.finish();
      return stored;
    });
  } catch (reason) {
    return previews.map(() => ({ status: 'rejected', reason }));
  }
}

/** Writes the letter's source to a file, unless `findOwnRow` throws because the letter must not be stored. */
async function fileLetter(store: Store, preview: MessagePreview, isDraft: boolean) {
  const { messageValue: source } = preview;
  findOwnRow(store, preview, isDraft);
  const accountEmail = findEmail(store, preview.accountId);
  return source && writeSourceFile(source, { ...preview, accountEmail });
}

/** To be called in a transaction. */
function putLetter(store: Store, preview: MessagePreview, isDraft: boolean, filed: Filed): number {
  const { messageValue: source } = preview;
  // Checked again: another sync may have stored the letter while its file was written.
  const own = findOwnRow(store, preview, isDraft);
  const id = own ? saveRow(store, 'Preview', { ...filled(preview), id: own }) : insert(store, preview);
  if (filed) replaceSource(store, id, filed, source?.decryptedContent);
  if (preview.references) putReferences(store, id, preview.references);
  if (preview.signerCert) saveSigner(store, id, preview.signerCert);
  // In the same transaction: if the process ended in between, the letter would never be uploaded.
  if (preview.isUnfiled) markAsUnfiled(store, id, !isDraft);
  if (!source) return 0;
  source.previewId = id;
  return id;
}

/**
 * Returns the row of a draft that is saved again. Throws for letters that must not be stored: those already stored, those whose
 * folder is deleted, those from the server of a removed account, and those whose UID is outdated because the server has assigned
 * new ones.
 */
function findOwnRow(store: Store, preview: MessagePreview, isDraft: boolean): number | undefined {
  const { UID, popUID, messageId, folderId, accountId, uidValidity } = preview;
  if (!getFolder(store, folderId, accountId)) throw new Error(`folder with id = ${folderId} is not found`);
  const comesFromServer = Boolean(uidValidity || popUID);
  if (comesFromServer && hasRow(store, 'SELECT 1 FROM MailAccount WHERE id = ? AND inactive = 1', accountId))
    throw new Error(`account with id = ${accountId} has been removed`);
  if (uidValidity && uidValidity !== messageGetUidValidity(store, accountId, folderId))
    throw new Error(`the server has numbered the letters of folder with id = ${folderId} anew`);
  const find = (condition: string) =>
    store.row<Pick<PreviewRow, 'id'>>(
      `SELECT id FROM Preview WHERE ${condition} ORDER BY id LIMIT 1`,
      preview,
    )?.id;
  if (isDraft) {
    if (UID) return find('folderId = @folderId AND UID = @UID');
    return find(`folderId = @folderId AND ${popUID ? 'popUID = @popUID' : 'messageId = @messageId'}`);
  }
  const isStored = UID
    ? find('folderId = @folderId AND UID = @UID')
    : popUID && find('accountId = @accountId AND popUID = @popUID');
  if (isStored)
    throw new Error(
      `Message with id="${messageId} and UID=${UID || popUID}" at folder with id="${folderId}" is already saved in base`,
    );
  return undefined;
}

function findEmail(store: Store, accountId: number): string | null {
  const query = 'SELECT email FROM MailAccount WHERE id = ?';
  return store.row<{ email: string | null }>(query, accountId)?.email ?? null;
}

/**
 * Columns that are set in `preview`, including empty ones: otherwise a recipient removed from Bcc would stay in the draft and get
 * the letter.
 */
const filled = (preview: MessagePreview): Partial<PreviewRow> =>
  Object.fromEntries(
    COLUMNS.filter((column) => preview[column] !== undefined).map((column) => [column, preview[column]]),
  );

function insert(store: Store, preview: MessagePreview): number {
  const { allFlags, localMessage, isReport } = preview;
  return insertRow(store, 'Preview', {
    ...filled(preview),
    allFlags: allFlags ?? 0,
    localMessage: localMessage ?? 0,
    isReport: isReport ?? 0,
    id: newId(store, 'Preview'),
  });
}

function putReferences(store: Store, previewId: number, references: readonly string[]): void {
  store.run('DELETE FROM "References" WHERE previewId = ?', previewId);
  for (const reference of references.map((text) => text.trim()))
    if (reference !== '')
      store.run('INSERT INTO "References" (previewId, refMessageId) VALUES (?, ?)', previewId, reference);
}

/** Stores the signer without the certificate itself (`x509`). */
function saveSigner(store: Store, previewId: number, signerCert: string): void {
  try {
    const { x509: _, ...rest } = JSON.parse(signerCert) as PkiItem;
    messageSigningCertificateSave(store, previewId, storedJson(rest));
  } catch (error) {
    throw new Error(`messageSigningCertificateSave:${messageOf(error)}`, { cause: error });
  }
}
