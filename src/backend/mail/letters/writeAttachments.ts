import { basename, join } from 'node:path';
import type { Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import { streamToFile } from '../../../../platform/files/streamToFile';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { WriteAttachmentsRequest } from '../../../types/fileRequests';
import type { ListedAttachment } from '../../../types/messageAttachment';
import { isAttachFileWhole } from '../../database/messageFiles';
import { fillUnsignedFile, inTempSubfolder, joinInside } from '../../files';
import { dataBase } from '../../singletons';
import { withSameNameAndSize, withAttachmentsOf } from './reloadAttachments';
import { type AttachmentToWrite, writeAttachmentFiles } from './writeAttachmentFiles';

type Wanted = WriteAttachmentsRequest['attachedFiles'][number];
/** The content of an attachment, or undefined if it cannot be read. */
type Body = AttachmentToWrite['body'] | undefined;

/**
 * Writes attachments, or a ZIP file of them, into a folder under free names and returns the paths. Attachments of stored
 * letters may be too large for memory, so they are copied from file to file.
 */
export async function writeAttachments({
  attachedFiles,
  folder,
  isArchive,
}: WriteAttachmentsRequest): Promise<string[]> {
  const write = (bodies: readonly Body[]): Promise<string[]> => {
    const files = bodies.map((body, index) => {
      // Never write an empty file instead: it would look like the real attachment.
      if (!body) throw new Error(whyLacking(attachedFiles[index]!));
      return { ...attachedFiles[index]!, body };
    });
    return isArchive ? writeArchive(join(folder, 'files.zip'), files) : writeAttachmentFiles(folder, files);
  };
  // Read the lists before `withAttachmentsOf`: it stores attachments again, and for a while they do not have the ids of
  // `attachedFiles`.
  const letters = new Set(attachedFiles.map(({ previewId = 0 }) => previewId));
  const lists = new Map(Array.from(letters, (letter) => [letter, listOf(letter)]));
  const listed = ({ previewId = 0 }: Wanted) => lists.get(previewId)!;
  const places = attachedFiles.map((wanted) => placeAmongAlike(wanted, listed(wanted)));
  const placed = <One>(found: readonly One[], wanted: Wanted, index: number): One | undefined => {
    if (places[index]! >= 0) return found[places[index]!];
    // The store does not know the attachment, or is just storing it again. If all attachments with this name and size are
    // wanted, their order tells which one it is.
    const all = withSameNameAndSize(
      attachedFiles.filter(({ previewId }) => previewId === wanted.previewId),
      wanted,
    );
    return all.length === found.length ? found[all.indexOf(wanted)] : undefined;
  };
  const bodies = await Promise.all(attachedFiles.map((wanted) => storedBody(wanted, listed(wanted))));
  const lacking = new Set(
    attachedFiles.flatMap(({ previewId }, index) => (!bodies[index] && previewId) || []),
  );
  const writeWith = (known: readonly Body[], [letter, ...others]: readonly number[]): Promise<string[]> =>
    letter === undefined
      ? write(known)
      : withAttachmentsOf(letter, (found) => {
          const take = (wanted: Wanted, index: number): Body =>
            wanted.previewId === letter
              ? placed(withSameNameAndSize(found, wanted), wanted, index)
              : undefined;
          return writeWith(
            // Prefer the attachments from the letter: `withAttachmentsOf` has rewritten the stored files, so a path in `known`
            // may now belong to another attachment.
            attachedFiles.map((wanted, index) => take(wanted, index) ?? known[index]),
            others,
          );
        });
  return writeWith(bodies, [...lacking]);
}

/**
 * Attachments of encrypted letters are never written to a file, so they must be decrypted again. Without the key that fails, even
 * if the text of the letter is stored.
 */
const whyLacking = ({ previewId = 0 }: Wanted): string =>
  dataBase.getPreviewById(previewId)?.isEncrypted
    ? 'Не удалось расшифровать письмо с вложением. Возможно, его ключ удалён'
    : 'Содержимое вложения не загружено';

const writeArchive = (path: string, files: readonly AttachmentToWrite[]): Promise<string[]> =>
  inTempSubfolder(async (folder) => {
    const written = await writeAttachmentFiles(folder, files);
    const write = (part: string): Promise<void> => {
      const zip = new ZipFile();
      const output = zip.outputStream as Readable;
      zip.on('error', (error: Error) => output.destroy(error));
      for (const file of written) zip.addFile(file, basename(file), { compressionLevel: 9, mode: 0o100664 });
      zip.end();
      return streamToFile(output, part);
    };
    return [await fillUnsignedFile(path, write)];
  });

/** Returns the content that the caller has sent or the store has, or undefined if the letter must be read for it. */
async function storedBody({ id, content, size }: Wanted, listed: readonly ListedAttachment[]): Promise<Body> {
  if (content) return { content: Buffer.from(content, 'base64') };
  const row = listed.find((one) => one.id === id);
  const file = row?.contentPath && joinInside(DEFAULT_ATTACHMENTS_DIR, row.contentPath);
  if (file && (await isAttachFileWhole(row))) return { file };
  const [stored] = row && !file ? await dataBase.getMessageAttachments(row.previewId, [row.id]) : [];
  if (stored?.content) return { content: Buffer.from(stored.content, 'base64') };
  return size === 0 ? { content: new Uint8Array() } : undefined;
}

const listOf = (previewId: number): readonly ListedAttachment[] =>
  previewId ? dataBase.getAttachesInfo(previewId) : [];

/** Returns the position among the attachments with the same name and size, or -1 if the store does not know the attachment. */
const placeAmongAlike = (wanted: Wanted, listed: readonly ListedAttachment[]): number =>
  withSameNameAndSize(listed, wanted).findIndex(({ id }) => id === wanted.id);
