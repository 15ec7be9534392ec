import { readFile, stat } from 'node:fs/promises';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import type { MessageSourceRecord } from '../../../types/messagePreview';
import { joinInside } from '../../files';
import { getMsgInfo } from '../letterInfo';
import { readMessageContent, removeMessagesFiles, writeMessageIntoFile, type FiledBy } from '../messageFiles';
import type { Store } from '../Store';
import { takeSources } from './removeMessages';

interface StoredSource {
  readonly previewId: number;
  readonly content: Uint8Array | null;
  readonly contentPath: string | null;
  readonly decryptedContent: string | null;
  readonly decryptedContentPath: string | null;
}

/** The bytes of a source on their way into the store: in a file, or for the row when none could be written. */
interface FiledSource {
  readonly content: Uint8Array;
  readonly contentPath: string;
}

export async function fileSource(
  { content, file }: MessageSourceRecord,
  info: FiledBy,
): Promise<FiledSource> {
  const isEmpty = !file && content.length === 0;
  const contentPath = isEmpty ? '' : await writeMessageIntoFile(file ? { file } : content, info);
  if (contentPath) return { content: new Uint8Array(), contentPath };
  return { content: file ? await readFile(file) : content, contentPath };
}

/** Runs the transaction that names the file; when it fails, the file goes. */
export async function keepFileIfStored<T>(contentPath: string | undefined, store: () => T): Promise<T> {
  try {
    return store();
  } catch (error) {
    await removeMessagesFiles([contentPath]);
    throw error;
  }
}

/** Writes the letter's source row in place of an earlier one, whose file goes after the transaction. */
export function putSource(
  store: Store,
  previewId: number,
  { content, contentPath }: FiledSource,
  decryptedContent?: string | null,
): void {
  // A file that was lost has left its name to the new one.
  const old = takeSources(store, [previewId]).filter((path) => path !== contentPath);
  store.run('INSERT INTO Message (previewId, content, contentPath, decryptedContent) VALUES (?, ?, ?, ?)', [
    previewId,
    content,
    contentPath,
    decryptedContent,
  ]);
  store.afterCommit(() => void removeMessagesFiles(old));
}

/** Stores the source of a stored letter, in place of the one that it has. */
export async function saveSourceMessage(
  store: Store,
  source: MessageSourceRecord,
  previewId: number,
): Promise<void> {
  const filed = await fileSource(source, getMsgInfo(store, previewId));
  await keepFileIfStored(filed.contentPath, () =>
    store.transaction(() => putSource(store, previewId, filed, source.decryptedContent)),
  );
}

const findSource = (store: Store, previewId: number) =>
  store.row<StoredSource>('SELECT * FROM Message WHERE previewId = ? ORDER BY rowid LIMIT 1', previewId);

/** The letter's source with its bytes, empty when they are not to be had. */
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

/** The file that holds the letter's source, for those too large for the memory; none when the row holds it. */
export function getSourceFile(store: Store, previewId: number): string | undefined {
  const source = findSource(store, previewId);
  return source?.contentPath && !source.content?.length
    ? joinInside(DEFAULT_MESSAGES_DIR, source.contentPath)
    : undefined;
}

/** The length of the letter's source in bytes; 0 when it is not to be had. */
export async function getSourceSize(store: Store, previewId: number): Promise<number> {
  const file = getSourceFile(store, previewId);
  if (!file) return findSource(store, previewId)?.content?.length ?? 0;
  return stat(file).then(
    ({ size }) => size,
    () => 0,
  );
}

/** Removes the letter's source and waits until its files are gone too. */
export const deleteMessages = async (store: Store, previewId: number): Promise<void> =>
  removeMessagesFiles(store.transaction(() => takeSources(store, [previewId])));
