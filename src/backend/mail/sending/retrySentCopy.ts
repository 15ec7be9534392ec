import { randomUUID } from 'node:crypto';
import { rename } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { removeTempSubfolder, tempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { isRemoved } from '../sync/accountRun';
import type { WrittenLetter } from './writeLetter';

/** Delay between two tries. Tests shorten it. */
export const retries = { gapMs: 60_000 };

/** Limit for automatic letters, of which there may be thousands: each stays in memory until its copy is stored. */
const MOST_AUTOMATIC = 100;

/** Sent letters whose copies are not stored yet, each with the promise of its retries. */
const waiting = new Map<WrittenLetter, Promise<void>>();

const draftOf = ({ params }: WrittenLetter): number => params.message.id;

/**
 * Returns a promise that ends when the copy of a letter sent from this draft is stored, or undefined if there is no such retry.
 */
export const pendingSentCopy = (draftId: number): Promise<void> | undefined =>
  draftId ? [...waiting].find(([letter]) => draftOf(letter) === draftId)?.[1] : undefined;

/**
 * Tries again and again to store the copy of a sent letter, for example until a full disk has room. If the process ends before
 * that, the mark of the draft makes the next start warn the user. Moves `folder` with the letter's files, as the caller deletes
 * it.
 */
export async function retrySentCopy(
  letter: WrittenLetter,
  folder: string,
  keep: (letter: WrittenLetter) => Promise<void>,
): Promise<void> {
  if (!draftOf(letter) && waiting.size >= MOST_AUTOMATIC) return;
  const name = `${process.pid}-${randomUUID()}`;
  // Move the files instead of copying them, as the disk may be full.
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
      // Mark the draft again, as the first mark may be missing if the disk was full. It warns the user if the process ends.
      dataBase.markAsSubmitted(draftOf(letter));
      return await keep(letter);
    } catch {
      // The first failure was reported to the user; no need to repeat that.
    }
  }
}
