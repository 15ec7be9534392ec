import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { MessageIdentity } from '../../../../platform/mail/imap/types';
import { beginningOf, wholeOf, type SourceRange } from '../../../../platform/mail/mime/LetterSource';
import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import { MessageFlag } from '../../../constants';
import { dataBase } from '../../singletons';
import { headerOf, dateHeader } from './letterHeader';

/** What identifies a stored letter on its server. */
export interface StoredLetter {
  readonly id: number;
  /**
   * The Message-ID; empty if the letter has none. If the source is not stored here, this is the value from the database, which
   * may be a random one (`isGeneratedMessageId`).
   */
  readonly messageId: string;
  /** 0 if the source is not stored here. */
  readonly size: number;
  readonly beginning: Buffer;
}

/** In bytes. Enough for the header of most letters. */
export const BEGINNING = 1 << 16;

async function sourceOf(id: number): Promise<SourceRange> {
  const file = dataBase.getSourceFile(id);
  return wholeOf(file ? { file } : { content: await dataBase.getSourceMessage(id) });
}

/** Letters without a Message-ID are stored with a random one, which contains no "@". */
export const isGeneratedMessageId = (messageId: string): boolean => !messageId.includes('@');

export async function readStoredLetter(id: number): Promise<StoredLetter> {
  const size = await dataBase.getSourceSize(id);
  const beginning = size > 0 ? await beginningOf(await sourceOf(id), BEGINNING) : Buffer.alloc(0);
  const stored = dataBase.getMessagePreviewInfoById(id)?.messageId ?? '';
  return { id, size, beginning, messageId: size > 0 ? messageIdOf(headerOf(beginning)) : stored };
}

/** Compares Message-ID and size without reading the source. If the result is false, `isSameLetter` decides. */
export const hasSameIdAndSize = async (previewId: number, shown: MessageIdentity): Promise<boolean> =>
  shown.messageId !== '' &&
  shown.messageId === dataBase.getMessagePreviewInfoById(previewId)?.messageId &&
  shown.size === (await dataBase.getSourceSize(previewId));

/** Whether `shown` is this letter, and not another version of the same draft. */
export async function isSameLetter(
  { id, messageId, size, beginning }: StoredLetter,
  shown: MessageIdentity,
  session: IMAPSession,
  path: string,
): Promise<boolean> {
  if (size === 0 && shown.messageId === '' && isGeneratedMessageId(messageId)) {
    const header = headerOf(Buffer.from(await session.fetchPieceAsync(path, shown.uid, 0, BEGINNING)));
    return dateHeader(header) === dataBase.getPreviewById(id)?.date;
  }
  if (shown.messageId !== messageId) return false;
  if (size === 0) return messageId !== '';
  if (shown.size !== size) {
    // Some servers only estimate sizes, so check that the letter ends exactly at `size`.
    const end = await session.fetchPieceAsync(path, shown.uid, size - 1, 2);
    if (end.length !== 1) return false;
  }
  // Versions of a draft share their Message-ID and may have the same size, so their content is compared too.
  const isDraft = ((dataBase.getPreviewFlags(id) ?? 0) & MessageFlag.MessageFlagDraft) !== 0;
  if (messageId !== '' && !isDraft) return true;
  return beginning.equals(await session.fetchPieceAsync(path, shown.uid, 0, beginning.length));
}
