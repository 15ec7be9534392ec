import type { MessageSourceRecord } from '../../../types/messagePreview';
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

export async function fileSource({ content }: MessageSourceRecord, info: FiledBy): Promise<FiledSource> {
  const contentPath = content.length > 0 ? await writeMessageIntoFile(content, info) : '';
  return { content: contentPath ? new Uint8Array() : content, contentPath };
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
  const old = takeSources(store, [previewId]);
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

/** Removes the letter's source and waits until its files are gone too. */
export const deleteMessages = async (store: Store, previewId: number): Promise<void> =>
  removeMessagesFiles(store.transaction(() => takeSources(store, [previewId])));
