import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, renameSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { removeTempSubfolder } from '../../src/backend/files';
import { TEMP_DIR } from '../../src/constants/paths';
import { isTabFolder } from '../../src/shared/tabFolder';
import type { UnfinishedLetter } from '../../src/types/mailRequests';

/** Removes the subfolders of closed tabs from the temp folder, once nothing lists a file in them any more. */
export class TempFolders {
  private kept: ReadonlySet<string> = new Set();
  private readonly unwanted = new Set<string>();

  /** The folders in which listed files lie now; a signature that was made beside one of these files stays as well. */
  keep(folders: readonly string[]): Promise<void> {
    this.kept = new Set(folders.map((folder) => relative(TEMP_DIR, folder).split(sep)[0]!));
    return this.removeFree();
  }

  remove(name: string): Promise<void> {
    this.unwanted.add(name);
    return this.removeFree();
  }

  /**
   * For a new page: the one before may have been lost with its tabs, of which only unfinished letters come back. The tabs of this
   * one have the same numbers, so the folders make way at once.
   */
  async removeLost(letters: readonly UnfinishedLetter[]): Promise<void> {
    const isEnclosed = (name: string): boolean => {
      const start = JSON.stringify(join(TEMP_DIR, name, sep)).slice(0, -1);
      return letters.some(({ enclosed }) => enclosed?.includes(start));
    };
    // The system clears its temp folder while the program runs for weeks.
    const names = existsSync(TEMP_DIR) ? readdirSync(TEMP_DIR) : [];
    const lost = names.filter((name) => isTabFolder(name) && !isEnclosed(name));
    const aside = lost.flatMap((name) => {
      const free = randomUUID();
      try {
        renameSync(join(TEMP_DIR, name), join(TEMP_DIR, free));
        return free;
      } catch (error) {
        // Another program holds a file in it. It stays, because a new tab may already work there, and goes with that one.
        console.error(error);
        return [];
      }
    });
    this.unwanted.clear();
    await removeEach(aside);
  }

  private async removeFree(): Promise<void> {
    const free = [...this.unwanted].filter((name) => !this.kept.has(name));
    for (const name of free) this.unwanted.delete(name);
    await removeEach(free);
  }
}

/** One that cannot be removed keeps none of the others; the next start tries again. */
async function removeEach(names: readonly string[]): Promise<void> {
  const remove = (name: string) => removeTempSubfolder(name).catch((error: unknown) => console.error(error));
  await Promise.all(names.map(remove));
}
