import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, renameSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { removeTempSubfolder } from '../../src/backend/files';
import { TEMP_DIR } from '../../src/constants/paths';
import { isTabFolder } from '../../src/shared/tabFolder';
import type { UnfinishedLetter } from '../../src/types/mailRequests';

/** Deletes the temp subfolders of closed tabs, as soon as no other tab or letter uses a file in them. */
export class TempFolders {
  private kept: ReadonlySet<string> = new Set();
  private readonly unwanted = new Set<string>();

  /**
   * Sets the list of folders whose files are used by tabs or letters, and deletes the folders of closed tabs that are not in the
   * list. Everything in a used folder stays, including signatures that were made beside the files.
   */
  keep(folders: readonly string[]): Promise<void> {
    this.kept = new Set(folders.map((folder) => relative(TEMP_DIR, folder).split(sep)[0]!));
    return this.removeFree();
  }

  remove(name: string): Promise<void> {
    this.unwanted.add(name);
    return this.removeFree();
  }

  /**
   * Deletes the tab folders that a crashed page has left, except those with attachments of these unfinished letters. Renames the
   * folders first, because the tabs of the new page use the same names.
   */
  async removeLost(letters: readonly UnfinishedLetter[]): Promise<void> {
    const isEnclosed = (name: string): boolean => {
      const start = JSON.stringify(join(TEMP_DIR, name, sep)).slice(0, -1);
      return letters.some(({ enclosed }) => enclosed?.includes(start));
    };
    // The system may have deleted the temp folder, for example after the computer has slept for days.
    const names = existsSync(TEMP_DIR) ? readdirSync(TEMP_DIR) : [];
    const lost = names.filter((name) => isTabFolder(name) && !isEnclosed(name));
    const renamed = lost.flatMap((name) => {
      const free = randomUUID();
      try {
        renameSync(join(TEMP_DIR, name), join(TEMP_DIR, free));
        return free;
      } catch (error) {
        // On Windows, a folder cannot be renamed while another program has a file in it open. It is deleted when the new tab with
        // the same folder name closes.
        console.error(error);
        return [];
      }
    });
    this.unwanted.clear();
    await removeEach(renamed);
  }

  private async removeFree(): Promise<void> {
    const free = [...this.unwanted].filter((name) => !this.kept.has(name));
    for (const name of free) this.unwanted.delete(name);
    await removeEach(free);
  }
}

/** Continues if a folder cannot be deleted. The next start tries again. */
async function removeEach(names: readonly string[]): Promise<void> {
  const remove = (name: string) => removeTempSubfolder(name).catch((error: unknown) => console.error(error));
  await Promise.all(names.map(remove));
}
