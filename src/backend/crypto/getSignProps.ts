import { access, constants } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { cms, membersOf } from '../../../platform/crypto';
import { causeInWords } from '../../shared/text/causeInWords';
import { isXmlExtension } from '../../shared/files/extensions';
import { factsDiffer } from '../../shared/files/factsDiffer';
import type { FileFacts } from '../../types/fileInfo';
import type { SignerProps } from '../../types/signatures';
import { asErrorMsg, failure } from '../failure';
import { factsOf, isBinExtension } from '../files';
import { report } from '../report';
import { forEachConcurrent } from '../concurrency';
import { findOtherDocument, provideContent } from './detachedContent';
import { loadAsyncPromise } from './OstrelCryptoAPI';
import { isCspAvailable, PROVIDER_MISSING } from './provider';
import { getSignerCert, getSignerInfo } from './signProps/getSignerInfo';
import { verifySign } from './signProps/verifySign';
import { whyBroken } from './signProps/whyBroken';

interface CheckOptions {
  /** Files elsewhere that may be the document: tried when there is none beside the signature. */
  readonly others?: readonly string[];
  /** The user chose `originalFile`: the signature is judged by this document alone. */
  readonly isChosen?: boolean;
}

/**
 * Checks a signature file and describes each signer. `filePath` is the name that failures give, the file itself when
 * empty; `originalFile` is the document of a detached signature, which else is looked for beside it, then among `others`.
 */
export async function getSignProps(
  savePath: string,
  filePath?: string,
  originalFile?: string,
  { others, isChosen }: CheckOptions = {},
): Promise<SignerProps[]> {
  // Whatever changes from now on has not been checked, though the check may last long.
  const checked = { verifyingTime: Date.now(), checkedFiles: await factsOf(savePath) };
  if (!isCspAvailable) {
    throw failure({ title: PROVIDER_MISSING, text: 'getSignProps: CSP is not available' });
  }
  const shownPath = filePath || savePath;
  if (isXmlExtension(extname(savePath))) {
    // The XML library is a program of its own, which takes its time to start.
    const { getXmlSignProps } = await import('./signProps/getXmlSignProps');
    return getXmlSignProps(savePath, shownPath, checked);
  }

  const signedData = new cms.SignedData();
  if (!(await isLoaded(signedData, savePath))) return [{ isNotSigned: true }];
  try {
    const content = await provideContent(signedData, shownPath, originalFile || undefined, others);
    const noted = content && (await noteDocument(content));
    if (noted) checked.checkedFiles.push(noted);
    const signers = signersOf(signedData, shownPath);
    // Certificates travel in such files as well: nobody has signed anything there.
    if (signers.length === 0) return [{ isNotSigned: true }];
    const signProps: SignerProps[] = [];
    const check = async (signer: cms.Signer, turn: () => Promise<void>): Promise<SignerProps> => {
      try {
        const found = await checkSigner(signedData, signer, shownPath, content, turn);
        return found.isValid === undefined ? found : { ...found, ...checked };
      } catch (error) {
        // One signer who cannot be checked must not hide the verdicts on the others, and a document that was just being saved is checked
        // anew when it is noticed to be another one.
        if (signers.length === 1 && !(noted && (await isBeingSaved(noted)))) throw error;
        const title = `Не удалось проверить подпись для файла ${basename(shownPath)}`;
        const reason = causeInWords(report(error, { functionName: 'getSignProps', title }));
        return { ...unchecked(signedData, signer, content, reason), ...checked };
      }
    };
    // Authorities of several signers may be silent: they are waited for together.
    await forEachConcurrent(signers, check, (found) => void signProps.push(found));
    if (content === undefined || isChosen) return signProps;
    return await judgeMisfits(signProps, { signedData, signers, shownPath, content });
  } finally {
    signedData.freeContent();
  }
}

/** One that is away for a moment differs from whatever is there later. */
async function noteDocument(path: string): Promise<FileFacts> {
  const [facts = { path, size: -1 }] = await factsOf(path);
  return facts;
}

const isBeingSaved = async (noted: FileFacts): Promise<boolean> =>
  noted.size === -1 || factsDiffer(noted, await noteDocument(noted.path));

interface Checked {
  readonly signedData: cms.SignedData;
  readonly signers: readonly cms.Signer[];
  readonly shownPath: string;
  readonly content: string;
}

/**
 * A detached signature that does not fit its document may be sound all the same, and another document have come into that place.
 * It is not called broken when the one that it was made for is at hand, but never counts for the one beside it either.
 */
async function judgeMisfits(
  signProps: readonly SignerProps[],
  { signedData, signers, shownPath, content }: Checked,
): Promise<SignerProps[]> {
  const judged = [...signProps];
  for (const [index, signer] of signers.entries()) {
    const { lastCheck } = signer;
    if (lastCheck?.state !== 'broken' || lastCheck.reason !== 'contentChanged') continue;
    // Each for himself: others may have signed the text that has come into its place.
    const own = await findOtherDocument(signedData, signer, shownPath, content);
    if (!own) continue;
    const reason = `Подпись сделана для документа «${basename(own)}», а не для «${basename(content)}»`;
    judged[index] = { ...judged[index]!, isOtherParams: true, reason };
  }
  return judged;
}

async function checkSigner(
  signedData: cms.SignedData,
  signer: cms.Signer,
  filePath: string,
  content: string | undefined,
  turn: () => Promise<void>,
): Promise<SignerProps> {
  const certificate = getSignerCert(signer);
  if (!certificate) return unchecked(signedData, signer, content, whichIsMissing(signer));
  const { isCertBroken, ...info } = await getSignerInfo(signer, certificate, filePath);
  // The first one reads the document for all.
  await turn();
  const result = await verifySign(signedData, filePath, content, signer);
  const isValidSign = result?.isValid === true;
  const check = result && signer.lastCheck;
  const isAlgorithmUnknown = check?.state === 'broken' && check.reason === 'algorithmUnknown';
  // With such a certificate the signature counts for nothing, whatever its algorithm is.
  const reason = isValidSign || (isAlgorithmUnknown && isCertBroken) ? info.reason : whyBroken(check);
  return {
    ...info,
    isDetached: signedData.isDetached(),
    ...(result && { ...result, isValid: isValidSign && info.isCertChainValid }),
    isValidSign,
    ...(isValidSign && { contentDigest: signer.contentDigest }),
    ...(isAlgorithmUnknown && { isAlgorithmUnknown }),
    ...(isAlgorithmUnknown && !isCertBroken && { isOtherParams: true }),
    reason,
  };
}

function whichIsMissing({ serialNumber, issuerName }: cms.Signer): string {
  const issuer = /^CN=(.+)$/m.exec(issuerName)?.[1]?.trim();
  const by = issuer ? `, который выдал «${issuer}»,` : '';
  return serialNumber
    ? `Нет сертификата подписчика: импортируйте сертификат № ${serialNumber}${by} в раздел «Других пользователей»`
    : 'Нет сертификата подписчика';
}

/** Nobody can say whether this signature holds. */
const unchecked = (
  signedData: cms.SignedData,
  signer: cms.Signer,
  originalFile: string | undefined,
  reason: string | undefined,
): SignerProps => ({
  signerIndex: signer.index,
  issuerName: signer.issuerName,
  serialNumber: signer.serialNumber,
  signatureDigestAlgorithm: signer.signatureDigestAlgorithm,
  signingTime: signer.signingTime,
  ocsp: {},
  certs: [],
  timestamps: [],
  isDetached: signedData.isDetached(),
  isValid: false,
  isValidSign: false,
  isOtherParams: true,
  ...(originalFile !== undefined && { originalFile }),
  reason,
});

/** Any program may have made a ".bin" file: one that is no signature is no broken one either. */
async function isLoaded(signedData: cms.SignedData, path: string): Promise<boolean> {
  if (isBinExtension(extname(path))) await access(path, constants.R_OK);
  try {
    await loadAsyncPromise(signedData, path);
    return true;
  } catch (error) {
    if (isBinExtension(extname(path))) return false;
    throw error;
  }
}

function signersOf(signedData: cms.SignedData, filePath: string): cms.Signer[] {
  try {
    return membersOf(signedData.signers());
  } catch (error) {
    const title = `Не удалось получить подписчиков для файла: ${basename(filePath)}`;
    throw asErrorMsg(error, 'getSignProps: get cms signers', { title });
  }
}
