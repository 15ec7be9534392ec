import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import type { AttachedFile } from '../messagesState';

/** In bytes. Attachments that are larger together become temporary files, because the window cannot hold them in memory. */
const MOST_IN_WINDOW = 20_000_000;

const toAttachedFile = ({ filename, size, content, contentId }: StoredAttachment): AttachedFile => ({
  name: filename ?? '',
  size: size ?? 0,
  content: content ?? '',
  extname: /\.[^.]*$/.exec(filename ?? '')?.[0] ?? '',
  contentId: contentId ?? undefined,
});

/** Attachments taken over from another letter, and the reasons why some are missing. */
export interface Carried {
  readonly files: readonly AttachedFile[];
  readonly failures: readonly ErrorMsg[];
}

const notRead = (names: readonly string[]): ErrorMsg => ({
  title: 'Вложения не прикреплены: их не удалось прочитать',
  text: names.join(', '),
  service: SECTION.mail,
  timestamp: timestampOf(),
});

/**
 * Whether the content of an attachment can still be read. If it is lost, an empty file in its place would look like the real
 * one.
 */
const isWhole = ({ content, size }: StoredAttachment): boolean => Boolean(content) || size === 0;

/**
 * Reads the attachments of a stored letter for one that is being written. Those that cannot be read are left out and reported in
 * `failures`. Rejects if attachments that are too large for the window cannot be written to files.
 */
export async function carryAttachments(
  { id, containFiles }: Pick<MailMessage, 'id' | 'containFiles'>,
  isWanted: (file: ListedAttachment) => boolean = () => true,
): Promise<Carried> {
  const listed = await invokeBackend('listAttachments', id);
  if (listed.length === 0 && containFiles > 0) return { files: [], failures: [notRead([])] };
  const wanted = listed.filter(isWanted);
  if (wanted.length === 0) return { files: [], failures: [] };
  if (listed.reduce((sum, { size }) => sum + (size ?? 0), 0) <= MOST_IN_WINDOW) {
    const whole = (await invokeBackend('getAttachments', id)).filter(
      (file) => isWanted(file) && isWhole(file),
    );
    const names = whole.map(({ filename }) => filename);
    // Several attachments can have the same name: `splice` removes a found name, so that one file does not count for two.
    const lost = wanted.filter(({ filename }) => {
      const place = names.indexOf(filename);
      return place < 0 || names.splice(place, 1).length === 0;
    });
    return {
      files: whole.map(toAttachedFile),
      failures: lost.length > 0 ? [notRead(lost.map(({ filename }) => filename ?? ''))] : [],
    };
  }
  const written = await requestMain('saveFileInTmp', { attachedFiles: wanted });
  const files = (written ?? []).map(({ path, filename, size, extname, contentId }) => ({
    ...{ path, name: filename, size, extname },
    contentId: contentId ?? undefined,
  }));
  return { files, failures: [] };
}
