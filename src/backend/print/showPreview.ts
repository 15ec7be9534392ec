import { join } from 'node:path';
import type { DesktopShell } from '../../../platform/shell';
import { uuidv4 } from '../../shared/uuidv4';
import { makeTempSubfolder, writeNewFile } from '../files';

/**
 * Shows a PDF document in the system's program for it; printing is done there. Each preview has a file of its own: an
 * earlier one may still be open.
 */
export async function showPreview(shell: Pick<DesktopShell, 'openPath'>, data: Uint8Array): Promise<void> {
  const folder = await makeTempSubfolder(`print-${uuidv4()}`);
  await shell.openPath(await writeNewFile(join(folder, 'printPreview.pdf'), data));
}
