import { isAnySignExtension, isFileSigned } from '../../shared/extensions';
import type { DocumentFileEntry, RowSignProps } from '../../types/documents';

/** "unverified": the signed document is not at hand, so nobody can say. "failed": the check itself has not come to an end. */
export type Verdict = 'valid' | 'broken' | 'unverified' | 'failed';

/** The signature stands in a file of its own, and the document that it belongs to was not found. */
export const isDocumentMissing = ([first]: readonly RowSignProps[] = []): boolean =>
  Boolean(first?.isDetached && !first.originalFile);

/** What a check has found out about a file's signatures as a whole; nothing before the check. */
export function signatureVerdict(signProps: readonly RowSignProps[] | undefined): Verdict | undefined {
  const [first] = signProps ?? [];
  if (!signProps || !first || first.isNotSigned) return undefined;
  if (first.verifyError) return 'failed';
  if (signProps.every(({ isValid }) => isValid === true)) return 'valid';
  return isDocumentMissing(signProps) ? 'unverified' : 'broken';
}

/** Whether a check can find signatures in the file. */
export const canBeChecked = ({ extname }: Pick<DocumentFileEntry, 'extname'>): boolean =>
  isAnySignExtension(extname);

export const isSigned = ({ extname, signProps }: DocumentFileEntry): boolean =>
  isFileSigned(extname, signatureVerdict(signProps) !== undefined);
