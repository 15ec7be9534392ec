import { isAnySignExtension, isFileSigned } from '../../shared/extensions';
import type { DocumentFileEntry, RowSignProps } from '../../types/documents';

/**
 * "awaited": an authority has yet to say whether a certificate is revoked. "unverified": the signed document is not at hand,
 * so nobody can say. "failed": the check itself has not come to an end.
 */
export type Verdict = 'valid' | 'broken' | 'awaited' | 'unverified' | 'failed';

/** The signature stands in a file of its own, and the document that it belongs to was not found. */
export const isDocumentMissing = ([first]: readonly RowSignProps[] = []): boolean =>
  Boolean(first?.isDetached && !first.originalFile);

/** Whether the signature itself holds, and all depends on what an authority has yet to say. */
export const isVerdictAwaited = ({ isValidSign, isPreliminary }: RowSignProps): boolean =>
  isValidSign === true && isPreliminary === true;

/** What a check has found out about a file's signatures as a whole; nothing before the check. */
export function signatureVerdict(signProps: readonly RowSignProps[] | undefined): Verdict | undefined {
  const [first] = signProps ?? [];
  if (!signProps || !first || first.isNotSigned) return undefined;
  if (first.verifyError) return 'failed';
  if (signProps.every((signer) => signer.isValid === true && !isVerdictAwaited(signer))) return 'valid';
  if (isDocumentMissing(signProps)) return 'unverified';
  return signProps.every((signer) => signer.isValid || isVerdictAwaited(signer)) ? 'awaited' : 'broken';
}

/** Whether a check can find signatures in the file. */
export const canBeChecked = ({ extname }: Pick<DocumentFileEntry, 'extname'>): boolean =>
  isAnySignExtension(extname);

export const isSigned = ({ extname, signProps }: DocumentFileEntry): boolean =>
  isFileSigned(extname, signatureVerdict(signProps) !== undefined);
