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

/**
 * Whether a check has found another document in a signed file than its row tells of. Neither further signers make one, nor a
 * certificate that was missing before.
 */
export function isExchanged(before: DocumentFileEntry, now: DocumentFileEntry): boolean {
  const found = factsIn(now);
  const isUntouched = found && !factsDiffer(factsIn(before) ?? before, found, ['size', 'mtime']);
  return !isUntouched && !(before.signProps && isSameDocument(before, now));
}
