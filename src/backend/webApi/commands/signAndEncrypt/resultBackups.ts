import { readdirSync } from 'node:fs';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { UNDELIVERED_DIR } from '../../../../constants/paths';
import { readableNames } from '../../../../shared/text/readableNames';
import type { ErrorMsg } from '../../../../types/errors';
import type { ApiResultFile } from '../../../../types/webApi';
import { failure, messageOf } from '../../../failure';
import { copyFilePromise, removeQuietly, isUnfinished, partialPathFor } from '../../../files';
import { putIntoArchive } from './saveUndeliveredResults';

/**
 * Retries, because virus scanners on Windows lock new files for a moment. Files that remain would look undelivered at the next
 * start.
 */
const remove = (folder: string): Promise<void> => rm(folder, { recursive: true, force: true, maxRetries: 5 });

/**
 * Copies results to `UNDELIVERED_DIR` while they are being sent, in case the program is killed. Returns a function that deletes
 * the copies.
 */
export function backUpDuringUpload(url: string, results: readonly ApiResultFile[]): () => Promise<void> {
  const start = join(UNDELIVERED_DIR, `${process.pid}-${encodeURIComponent(new URL(url).host)}-`);
  const made = mkdtemp(start);
  let isOver = false;
  const copied = made.then(async (folder) => {
    // This file exists until all results are copied, so that `recoverResults` knows whether some are missing.
    const mark = await partialPathFor(join(folder, 'copies'));
    await writeFile(mark, '');
    for (const { path } of results) if (path && !isOver) await copyFilePromise(path, folder);
    await removeQuietly(mark);
  });
  const log = (error: unknown) => console.error(error);
  // The results are sent even if they cannot be copied.
  copied.catch(log);
  return async () => {
    isOver = true;
    await Promise.allSettled([copied]);
    await made.then(remove).catch(log);
  };
}

/**
 * If a process was killed while it was sending results to a service, moves these results to the Archive. Without `pid`, does this
 * for all earlier processes. Returns a message for the user for each command.
 */
export async function recoverResults(pid?: number): Promise<ErrorMsg[]> {
  // Ignores files that file managers create in this folder.
  const isDelivery = new RegExp(`^${pid ?? '\\d+'}-`);
  // Read the folder synchronously. Otherwise, a new process could add results that it is still sending, and they would be taken
  // for undelivered ones.
  const names = namesIn(UNDELIVERED_DIR).filter((name) => isDelivery.test(name));
  const records: ErrorMsg[] = [];
  for (const name of names) {
    const folder = join(UNDELIVERED_DIR, name);
    const host = readableNames(decodeURIComponent(name.replace(/^\d+-|-[^-]*$/g, '')));
    const isCut = namesIn(folder).some(isUnfinished);
    const places = await rescue(folder);
    if (places.size === 0 && !isCut) continue;
    const title = [
      'Результаты не переданы веб-сервису',
      ...(places.size > 0 ? [`Файлы лежат ${[...places].join(', ')}`] : []),
      // The process was killed while it copied the results, or copying failed.
      ...(isCut ? ['Сохранены не все: подпишите документы ещё раз'] : []),
    ].join('.\n');
    records.push(failure({ title, text: `Сервис ${host} не подтвердил получение` }));
  }
  return records;
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

async function rescue(folder: string): Promise<ReadonlySet<string>> {
  const places = new Set<string>();
  try {
    const files = (await readdir(folder)).filter((name) => !isUnfinished(name));
    for (const file of files) places.add(await putIntoArchive(join(folder, file)));
    await remove(folder);
  } catch (error) {
    // The files stay, and the next start tries again.
    places.add(`в папке ${folder} (${messageOf(error)})`);
  }
  return places;
}
