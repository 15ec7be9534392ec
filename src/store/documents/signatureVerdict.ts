import {
  isAnySignExtension,
  isBinExtension,
  isFileSigned,
  isSignatureExtension,
} from '../../shared/files/extensions';
import type { DocumentFileEntry, RowSignProps } from '../../types/documents';

/**
 * "awaited": the revocation check is still running. "unverified": the signed document is missing. "unknown": the signature cannot
 * be judged, for example because the signer's certificate is missing or its revocation status cannot be found out. "failed": the
 * check itself failed.
 */
export type Verdict = 'valid' | 'broken' | 'awaited' | 'unverified' | 'unknown' | 'failed';

/** Whether the signature is detached and its document was not found. */
export const isDocumentMissing = ([first]: readonly RowSignProps[] = []): boolean =>
  Boolean(first?.isDetached && !first.originalFile);

/** Whether the signature itself is valid, but the revocation check is still running. */
export const isVerdictAwaited = ({ isValidSign, isPreliminary }: RowSignProps): boolean =>
  isValidSign === true && isPreliminary === true;

/** Whether the verdict may become valid once a revocation service can be reached again. */
export const isUnanswered = ({ isValid, isValidSign, certs, timestamps = [] }: RowSignProps): boolean =>
  isValidSign === true &&
  !isValid &&
  [certs?.[0], ...timestamps.map(({ TSACertificate }) => TSACertificate)].some((one) => one?.isUnanswered);

/** Whether the only problem is that the revocation status of the certificate cannot be found out. */
const isUnproven = ({ isValidSign, isPartial, certs }: RowSignProps): boolean =>
  isValidSign === true && !isPartial && certs?.[0]?.isUnproven === true;

export function signerVerdict(signer: RowSignProps): Verdict {
  if (signer.verifyError) return 'failed';
  if (isVerdictAwaited(signer)) return 'awaited';
  if (signer.isValid) return 'valid';
  if (isDocumentMissing([signer])) return 'unverified';
  return signer.isOtherParams || isUnproven(signer) ? 'unknown' : 'broken';
}

/** Whether the signature itself is broken, regardless of its certificate. */
export const isSignatureWrong = (signer: RowSignProps): boolean =>
  !signer.isValidSign && !signer.isAlgorithmUnknown && signerVerdict(signer) === 'broken';

/**
 * Returns a verdict for each signer. A signature over only a part of the document can be valid, too, if another valid signature
 * covers all of it.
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

/** A file gets the first of these verdicts that any of its signers has. */
const GRAVEST: readonly Verdict[] = ['failed', 'broken', 'unverified', 'unknown', 'awaited'];

/** Verdict on all signatures of a file; undefined if it is not signed or not checked yet. */
export function signatureVerdict(signProps: readonly RowSignProps[] | undefined): Verdict | undefined {
  const [first] = signProps ?? [];
  if (!signProps || !first || first.isNotSigned) return undefined;
  const verdicts = verdictsOnFile(signProps);
  return GRAVEST.find((verdict) => verdicts.includes(verdict)) ?? 'valid';
}

/** Returns the first signer whose verdict is that of the whole file, so that its `reason` can be shown. */
export function decidingSigner<Signer extends RowSignProps>(signers: readonly Signer[]): Signer | undefined {
  const verdict = signatureVerdict(signers);
  return signers[verdictsOnFile(signers).findIndex((one) => one === verdict)];
}

/** Whether files of this type can contain signatures. */
export const canBeChecked = ({ extname }: Pick<DocumentFileEntry, 'extname'>): boolean =>
  isAnySignExtension(extname);

/** Whether signing adds a signer to this file, instead of creating a new signature for it. */
export const isSignatureFile = ({ extname, signProps }: DocumentFileEntry): boolean =>
  isSignatureExtension(extname) ||
  (isBinExtension(extname) && signProps !== undefined && !signProps[0]?.isNotSigned);

export const isSigned = ({ extname, signProps }: DocumentFileEntry): boolean =>
  isFileSigned(extname, signatureVerdict(signProps) !== undefined);
