import { factsDiffer } from '../../shared/files/factsDiffer';
import type { DocumentFileEntry } from '../../types/documents';
import type { FileFacts } from '../../types/fileInfo';

/** Size and times of a signed file when it was last checked; undefined if no check has read it. */
export const factsAtLastCheck = ({ path, signProps }: DocumentFileEntry) =>
  signProps?.[0]?.checkedFiles?.find((checked) => checked.path === path);

/** Whether size and modification time of a file, and of the document of a detached signature, are unchanged. */
function isUntouched(before: DocumentFileEntry, now: DocumentFileEntry): boolean {
  const [noted, found] = [before, now].map((file) => file.signProps?.[0]?.checkedFiles ?? [file]);
  const differs = (one: FileFacts) =>
    found!.some((other) => other.path === one.path && factsDiffer(one, other, ['size', 'mtime']));
  return !noted!.some(differs);
}

/**
 * Whether a file still holds the same document: it is unchanged, or all signatures that were valid before are still valid for the
 * same document. Further signatures may have been added.
 */
export function isSameDocument(before: DocumentFileEntry, now: DocumentFileEntry): boolean {
  const signers = before.signProps?.filter(({ contentDigest }) => contentDigest !== undefined) ?? [];
  const isStillThere = ({ issuerName, serialNumber, contentDigest }: (typeof signers)[number]) =>
    now.signProps?.some(
      (one) =>
        one.issuerName === issuerName &&
        one.serialNumber === serialNumber &&
        one.contentDigest === contentDigest,
    );
  return (signers.length > 0 && signers.every(isStillThere)) || isUntouched(before, now);
}
