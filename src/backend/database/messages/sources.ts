import { readFile, stat } from 'node:fs/promises';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import type { MessageSourceRecord } from '../../../types/messagePreview';
import { joinInside } from '../../files';
import { getMsgInfo } from '../letterInfo';
import {
  readMessageContent,
  removeMessagesFiles,
  writeMessageIntoFile,
  type LetterPathInfo,
} from '../messageFiles';
import type { Store } from '../Store';
import { deleteSourceRows } from './removeMessages';

interface StoredSource {
  readonly previewId: number;
  readonly content: Uint8Array | null;
  readonly contentPath: string | null;
  readonly decryptedContent: string | null;
  readonly decryptedContentPath: string | null;
}

/** A source that is ready to be stored: in the file `contentPath`, or in `content` if no file could be written. */
interface FiledSource {
  readonly content: Uint8Array;
  readonly contentPath: string;
}

export async function writeSourceFile(
  { content, file }: MessageSourceRecord,
  info: LetterPathInfo,
): Promise<FiledSource> {
  const isEmpty = !file && content.length === 0;
  const contentPath = isEmpty ? '' : await writeMessageIntoFile(file ? { file } : content, info);
  if (contentPath) return { content: new Uint8Array(), contentPath };
  return { content: file ? await readFile(file) : content, contentPath };
}

/** Runs `store`, which saves the path of the file in the database. Deletes the file if that fails. */
export async function keepFileIfStored<T>(contentPath: string | undefined, store: () => T): Promise<T> {
  try {
    return store();
  } catch (error) {
    await removeMessagesFiles([contentPath]);
    throw error;
  }
}

/** Replaces the source of a letter. The file of the old source is deleted after the transaction. */
export function replaceSource(
  store: Store,
  previewId: number,
  { content, contentPath }: FiledSource,
  decryptedContent?: string | null,
): void {
  // If the old file was missing, the new one may have its name, and must not be deleted.
  const old = deleteSourceRows(store, [previewId]).filter((path) => path !== contentPath);
  store.run('INSERT INTO Message (previewId, content, contentPath, decryptedContent) VALUES (?, ?, ?, ?)', [
    previewId,
    content,
    contentPath,
    decryptedContent,
  ]);
  store.afterCommit(() => void removeMessagesFiles(old));
}

export async function saveSourceMessage(
  store: Store,
  source: MessageSourceRecord,
  previewId: number,
): Promise<void> {
  const filed = await writeSourceFile(source, getMsgInfo(store, previewId));
  await keepFileIfStored(filed.contentPath, () =>
    store.transaction(() => replaceSource(store, previewId, filed, source.decryptedContent)),
  );
}

const findSource = (store: Store, previewId: number) =>
  store.row<StoredSource>('SELECT * FROM Message WHERE previewId = ? ORDER BY rowid LIMIT 1', previewId);

/** Returns the source of a letter. `content` is empty if its file cannot be read. */
export async function getMessageByPreviewId(
  store: Store,
  previewId: number,
): Promise<(StoredSource & { readonly content: Uint8Array }) | undefined> {
  const source = findSource(store, previewId);
  if (!source) return undefined;
  const { content, contentPath } = source;
  if (content?.length) return { ...source, content };
  return { ...source, content: contentPath ? await readMessageContent(contentPath) : new Uint8Array() };
}

export const getSourceMessage = async (store: Store, previewId: number): Promise<Uint8Array> =>
  (await getMessageByPreviewId(store, previewId))?.content ?? new Uint8Array();

/**
 * Returns the path of the source file, so that callers need not load large letters into memory. Undefined if the row itself holds
 * the source.
 */
export function getSourceFile(store: Store, previewId: number): string | undefined {
  const source = findSource(store, previewId);
  return source?.contentPath && !source.content?.length
    ? joinInside(DEFAULT_MESSAGES_DIR, source.contentPath)
    : undefined;
}

/** Returns the length of the source in bytes, or 0 if it is missing. */
export async function getSourceSize(store: Store, previewId: number): Promise<number> {
  const file = getSourceFile(store, previewId);
  if (!file) return findSource(store, previewId)?.content?.length ?? 0;
  return stat(file).then(
    ({ size }) => size,
    () => 0,
  );
}

/** Deletes the source of a letter, and waits until its files are deleted too. */
export const deleteMessages = async (store: Store, previewId: number): Promise<void> =>
  removeMessagesFiles(store.transaction(() => deleteSourceRows(store, [previewId])));
