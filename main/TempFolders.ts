import { relative, sep } from 'node:path';
import { removeTempSubfolder } from '../src/backend/files';
import { TEMP_DIR } from '../src/constants/paths';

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

  private async removeFree(): Promise<void> {
    const free = [...this.unwanted].filter((name) => !this.kept.has(name));
    for (const name of free) this.unwanted.delete(name);
    await Promise.all(free.map(removeTempSubfolder));
  }
}
