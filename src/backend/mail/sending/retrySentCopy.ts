import { randomUUID } from 'node:crypto';
import { rename } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { removeTempSubfolder, tempSubfolder } from '../../files';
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
export const pendingSentCopy = (draftId: number): Promise<void> | undefined =>
  draftId ? [...waiting].find(([letter]) => draftOf(letter) === draftId)?.[1] : undefined;

/**
 * The copy of a letter that has gone out could not be stored, as on a full disk: tries that again until it works, or the process
 * ends. Then the mark of its draft tells the user. The folder that holds the letter's files is no longer there when this returns.
 */
export async function retrySentCopy(
  letter: WrittenLetter,
  folder: string,
  keep: (letter: WrittenLetter) => Promise<void>,
): Promise<void> {
  if (!draftOf(letter) && waiting.size >= MOST_AUTOMATIC) return;
  const name = `${process.pid}-${randomUUID()}`;
  // A full disk has no room for copies.
  await rename(folder, tempSubfolder(name));
  const done = tryAgain(withFilesIn(tempSubfolder(name), folder, letter), keep)
    .finally(() => {
      waiting.delete(letter);
      return removeTempSubfolder(name);
    })
    .catch((error: unknown) => console.error(error));
  waiting.set(letter, done);
}

function withFilesIn(folder: string, former: string, letter: WrittenLetter): WrittenLetter {
  const moved = <Source extends LetterSource>(source: Source): Source =>
    'file' in source && dirname(source.file) === former
      ? { ...source, file: join(folder, basename(source.file)) }
      : source;
  const { message, source } = letter;
  const [attachments, relatedAttachments] = [message.attachments, message.relatedAttachments].map((parts) =>
    parts.map(moved),
  );
  return {
    ...letter,
    source: moved(source),
    message: { ...message, attachments: attachments!, relatedAttachments: relatedAttachments! },
  };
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
      return await keep(letter);
    } catch {
      // The user knows since the first time.
    }
  }
}
