import { isSignatureExtension } from '../../../shared/files/extensions';
import { groupByKey } from '../../../shared/lists';
import type { AttachedFiles, WrittenAttachment } from '../../../types/fileRequests';
import { requestMain } from '../../requests/requestMain';

export type Attachment = AttachedFiles['attachedFiles'][number];

export const extensionOf = (name: string | null | undefined) => /\.[^.]*$/.exec(name ?? '')?.[0];

/** "договор(1).pdf.sig" may be the second signature of "договор.pdf". */
const COUNTER = /\(\d+\)(?=(\.[^.]+)+$)/;

/** The documents that detached signatures are checked against, as their letters name them: several can have one name. */
function documentsOf(signatures: readonly Attachment[], all: readonly Attachment[]): readonly Attachment[] {
  const keyOf = (previewId: number | undefined, name: string) => `${previewId}\n${name.normalize()}`;
  const named = groupByKey(all, ({ previewId, filename }) => keyOf(previewId, filename ?? ''));
  return signatures.flatMap(({ previewId, filename }) => {
    const extension = extensionOf(filename);
    if (!isSignatureExtension(extension)) return [];
    const name = filename!.slice(0, -extension!.length);
    return named.get(keyOf(previewId, name)) ?? named.get(keyOf(previewId, name.replace(COUNTER, ''))) ?? [];
  });
}

/**
 * Writes attachments into a temporary folder of their own, and beside detached signatures their documents, found among `all`. Gives
 * the copies of those that were chosen.
 */
export async function writeCopies(
  chosen: readonly Attachment[],
  all: readonly Attachment[],
): Promise<readonly WrittenAttachment[]> {
  const attachedFiles = [...new Set([...chosen, ...documentsOf(chosen, all)])];
  const written = await requestMain('saveFileInTmp', { attachedFiles });
  return written?.slice(0, chosen.length) ?? [];
}
