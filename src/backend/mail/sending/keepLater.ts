import { randomUUID } from 'node:crypto';
import { rename } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { parseMessage } from '../../../../platform/mail/parseMessage';
import { inTempSubfolder, removeFile, tempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { isRemoved } from '../sync/accountRun';
import type { WrittenLetter } from './writeLetter';

/** A test shortens it. */
export const retries = { gapMs: 60_000 };

/** They are in the memory meanwhile, and of automatic ones there may be thousands. */
const MOST_AUTOMATIC = 100;

/** Letters that have gone out and are still to be stored here. */
const waiting = new Map<WrittenLetter, Promise<void>>();

const draftOf = ({ params }: WrittenLetter): number => params.message.id;

/** Until then the letter that was written as this draft has no copy, though it has gone out. Nothing when that is not so. */
export const keptLater = (draftId: number): Promise<void> | undefined =>
  draftId ? [...waiting].find(([letter]) => draftOf(letter) === draftId)?.[1] : undefined;

/**
 * The copy of a letter that has gone out could not be stored, as on a full disk: tries that again until it works, or the process
 * ends. Then the mark of its draft tells the user. Returns once the letter no longer needs the folder in which it was written.
 */
export async function keepLater(
  letter: WrittenLetter,
  keep: (letter: WrittenLetter) => Promise<void>,
): Promise<void> {
  if (!draftOf(letter) && waiting.size >= MOST_AUTOMATIC) return;
  const source = await moveAside(letter.source);
  const done = tryAgain({ ...letter, source, hiddenCopies: [] }, keep)
    .finally(() => {
      waiting.delete(letter);
      return 'file' in source && removeFile(source.file);
    })
    .then(
      () => {},
      (error: unknown) => console.error(error),
    );
  waiting.set(letter, done);
}

async function moveAside(source: LetterSource): Promise<LetterSource> {
  if (!('file' in source)) return source;
  // A full disk has no room for another folder.
  const file = tempSubfolder(`${process.pid}-${randomUUID()}`);
  await rename(source.file, file);
  return { file };
}

async function tryAgain(
  letter: WrittenLetter,
  keep: (letter: WrittenLetter) => Promise<void>,
): Promise<void> {
  for (;;) {
    await sleep(retries.gapMs, undefined, { ref: false });
    if (isRemoved(letter.account.id)) return;
    try {
      // The disk may have been full when that was to be noted, too.
      dataBase.markAsHandedOver(draftOf(letter));
      return await inTempSubfolder(async (folder) => keep(await asItWentOut(letter, folder)));
    } catch {
      // The user knows since the first time.
    }
  }
}

/** By now the attached files may have gone or changed. */
async function asItWentOut(letter: WrittenLetter, folder: string): Promise<WrittenLetter> {
  const { attachments, htmlInlineAttachments, ...sent } = await parseMessage(letter.source, folder);
  if (sent.isEncrypted && !sent.decryptResult) return letter;
  return {
    ...letter,
    message: { ...letter.message, attachments, relatedAttachments: htmlInlineAttachments },
  };
}
