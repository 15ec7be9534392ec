import { isSignatureExtension } from '../../../shared/files/extensions';
import { groupByKey } from '../../../shared/lists';
import type { AttachedFiles, WrittenAttachment } from '../../../types/fileRequests';
import { requestMain } from '../../requests/requestMain';

export type Attachment = AttachedFiles['attachedFiles'][number];

export const extensionOf = (name: string | null | undefined) => /\.[^.]*$/.exec(name ?? '')?.[0];

/** "договор(1).pdf.sig" may be the second signature of "договор.pdf". */
const COUNTER = /\(\d+\)(?=(\.[^.]+)+$)/;

/** Finds the documents of detached signatures by their names, in the same letter. Several documents can have the same name. */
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
 * Copies attachments to a new temporary folder. Documents of detached signatures are found among `all` and copied there too,
 * but only the copies of `chosen` are returned.
 */
export async function writeCopies(
  chosen: readonly Attachment[],
  all: readonly Attachment[],
): Promise<readonly WrittenAttachment[]> {
  const attachedFiles = [...new Set([...chosen, ...documentsOf(chosen, all)])];
  const written = await requestMain('saveFileInTmp', { attachedFiles });
  return written?.slice(0, chosen.length) ?? [];
}
