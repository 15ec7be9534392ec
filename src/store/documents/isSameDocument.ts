import { factsDiffer } from '../../shared/factsDiffer';
import type { DocumentFileEntry } from '../../types/documents';

/** A signed file as it was when it was checked. */
export const factsIn = ({ path, signProps }: DocumentFileEntry) =>
  signProps?.[0]?.checkedFiles?.find((checked) => checked.path === path);

/** Whether all who had signed a file have signed the same document in it now. Others may have joined them. */
export function isSameDocument(before: DocumentFileEntry, now: DocumentFileEntry): boolean {
  const [noted, found] = [factsIn(before), factsIn(now)];
  // Some signatures do not name their document.
  const isUnchanged = !noted || !found || !factsDiffer(noted, found, ['size', 'mtime']);
  return (before.signProps ?? []).every(({ issuerName, serialNumber, contentDigest }) =>
    now.signProps?.some(
      (one) =>
        one.issuerName === issuerName &&
        one.serialNumber === serialNumber &&
        one.contentDigest === contentDigest &&
        (contentDigest !== undefined || isUnchanged),
    ),
  );
}
