import { join } from 'node:path';
import type { DesktopShell } from '../../../platform/shell';
import { uuidv4 } from '../../shared/uuidv4';
import { makeTempSubfolder, writeNewFile } from '../files';

/**
 * Opens a PDF document in the system's viewer, where the user can print it. Each preview has its own file, because an earlier one
 * may still be open.
 */
export async function showPreview(shell: Pick<DesktopShell, 'openPath'>, data: Uint8Array): Promise<void> {
  const folder = await makeTempSubfolder(`print-${uuidv4()}`);
  await shell.openPath(await writeNewFile(join(folder, 'printPreview.pdf'), data));
}
