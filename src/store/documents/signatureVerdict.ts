import {
  isAnySignExtension,
  isBinExtension,
  isFileSigned,
  isSignatureExtension,
} from '../../shared/files/extensions';
import type { DocumentFileEntry, RowSignProps } from '../../types/documents';

/**
 * "awaited": an authority has yet to say whether a certificate is revoked. "unverified": the signed document is not at hand,
 * so nobody can say. "unknown": neither can anybody without the signer's certificate, or without knowing whether that was
 * revoked. "failed": the check itself has not come to an end.
 */
export type Verdict = 'valid' | 'broken' | 'awaited' | 'unverified' | 'unknown' | 'failed';

/** The signature stands in a file of its own, and the document that it belongs to was not found. */
export const isDocumentMissing = ([first]: readonly RowSignProps[] = []): boolean =>
  Boolean(first?.isDetached && !first.originalFile);

/** Whether the signature itself holds, and all depends on what an authority has yet to say. */
export const isVerdictAwaited = ({ isValidSign, isPreliminary }: RowSignProps): boolean =>
  isValidSign === true && isPreliminary === true;

/** Whether the verdict may turn good as soon as an authority can be reached again. */
export const isUnanswered = ({ isValid, isValidSign, certs, timestamps = [] }: RowSignProps): boolean =>
  isValidSign === true &&
  !isValid &&
  [certs?.[0], ...timestamps.map(({ TSACertificate }) => TSACertificate)].some((one) => one?.isUnanswered);

/** Whether nothing speaks against the signature, but nobody can tell whether a certificate was revoked. */
const isUnproven = ({ isValidSign, isPartial, certs }: RowSignProps): boolean =>
  isValidSign === true && !isPartial && certs?.[0]?.isUnproven === true;

/** What a check has found out about one signer. */
export function signerVerdict(signer: RowSignProps): Verdict {
  if (signer.verifyError) return 'failed';
  if (isVerdictAwaited(signer)) return 'awaited';
  if (signer.isValid) return 'valid';
  if (isDocumentMissing([signer])) return 'unverified';
  return signer.isOtherParams || isUnproven(signer) ? 'unknown' : 'broken';
}

/** Whether the signature itself is known to be wrong, whatever its certificate is worth. */
export const isSignatureWrong = (signer: RowSignProps): boolean =>
  !signer.isValidSign && !signer.isAlgorithmUnknown && signerVerdict(signer) === 'broken';

/**
 * What each signer's signature means for the whole file. A signature over a part of the document is as good as any other
 * where somebody else has signed all of it.
 */
function verdictsOnFile(signers: readonly RowSignProps[]): Verdict[] {
  const isWholeSigned = signers.some(({ isValid }) => isValid);
  return signers.map((signer) => {
    if (!signer.isPartial || !isWholeSigned) return signerVerdict(signer);
    const { isValidSign, certs = [] } = signer;
    const isValid = isValidSign && certs.every(({ status }) => status);
    return signerVerdict({ ...signer, isPartial: false, isValid });
  });
}

/** The first of these that any signer has is that of all. */
const GRAVEST: readonly Verdict[] = ['failed', 'broken', 'unverified', 'unknown', 'awaited'];

/** What a check has found out about a file's signatures as a whole; nothing before the check. */
export function signatureVerdict(signProps: readonly RowSignProps[] | undefined): Verdict | undefined {
  const [first] = signProps ?? [];
  if (!signProps || !first || first.isNotSigned) return undefined;
  const verdicts = verdictsOnFile(signProps);
  return GRAVEST.find((verdict) => verdicts.includes(verdict)) ?? 'valid';
}

/** The first signer whose own verdict is that on the file: he can tell why. */
export function decidingSigner<Signer extends RowSignProps>(signers: readonly Signer[]): Signer | undefined {
  const verdict = signatureVerdict(signers);
  return signers[verdictsOnFile(signers).findIndex((one) => one === verdict)];
}

/** Whether a check can find signatures in the file. */
export const canBeChecked = ({ extname }: Pick<DocumentFileEntry, 'extname'>): boolean =>
  isAnySignExtension(extname);

/** Whether the file holds a signature that others can join, and no document that gets one of its own. */
export const isSignatureFile = ({ extname, signProps }: DocumentFileEntry): boolean =>
  isSignatureExtension(extname) ||
  (isBinExtension(extname) && signProps !== undefined && !signProps[0]?.isNotSigned);

export const isSigned = ({ extname, signProps }: DocumentFileEntry): boolean =>
  isFileSigned(extname, signatureVerdict(signProps) !== undefined);
