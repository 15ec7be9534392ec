import { factsDiffer } from '../../shared/factsDiffer';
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

/** Whether all who had signed a file have signed the same document in it now. Others may have joined them. */
export function isSameDocument(before: DocumentFileEntry, now: DocumentFileEntry): boolean {
  return (before.signProps ?? []).every(({ issuerName, serialNumber, contentDigest }) =>
    now.signProps?.some(
      (one) =>
        one.issuerName === issuerName &&
        one.serialNumber === serialNumber &&
        one.contentDigest === contentDigest &&
        // Some signatures do not name their document.
        (contentDigest !== undefined || isUntouched(before, now)),
    ),
  );
}

/**
 * Whether a check has found another document in a signed file than its row tells of. Neither further signers make one, nor a
 * certificate that was missing before.
 */
export const isExchanged = (before: DocumentFileEntry, now: DocumentFileEntry): boolean =>
  !isUntouched(before, now) && !(before.signProps && isSameDocument(before, now));
