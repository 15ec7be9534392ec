import { factsDiffer } from '../../shared/files/factsDiffer';
import type { DocumentFileEntry } from '../../types/documents';
import type { FileFacts } from '../../types/fileInfo';

/** A signed file as it was when it was checked. */
export const factsIn = ({ path, signProps }: DocumentFileEntry) =>
  signProps?.[0]?.checkedFiles?.find((checked) => checked.path === path);

/** Whether a signed file, and the document of a detached signature, are those of an earlier check. */
function isUntouched(before: DocumentFileEntry, now: DocumentFileEntry): boolean {
  const [noted, found] = [before, now].map((file) => file.signProps?.[0]?.checkedFiles ?? [file]);
  const differs = (one: FileFacts) =>
    found!.some((other) => other.path === one.path && factsDiffer(one, other, ['size', 'mtime']));
  return !noted!.some(differs);
}

/**
 * Whether a file still holds the same document: nobody has written into it, or all signatures that held before are there and hold for the
 * same document. Others may have added theirs.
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
