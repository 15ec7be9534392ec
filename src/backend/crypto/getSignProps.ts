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
  /** Files in other folders that may be the document. If there is none beside the signature, the first readable one is tried. */
  readonly others?: readonly string[];
  /** The user has chosen `originalFile`, so no other document is considered. */
  readonly isChosen?: boolean;
}

/**
 * Checks a signature file, and returns one record for each signer. `originalFile` is the document of a detached signature. By
 * default, it is searched for beside `filePath`, then in `others`. `filePath` is also the path shown in errors, by default
 * `savePath`.
 */
export async function getSignProps(
  savePath: string,
  filePath?: string,
  originalFile?: string,
  { others, isChosen }: CheckOptions = {},
): Promise<SignerProps[]> {
  // Recorded before the file is read, so that changes during a long check are detected later.
  const checked = { verifyingTime: Date.now(), checkedFiles: await factsOf(savePath) };
  if (!isCspAvailable) {
    throw failure({ title: PROVIDER_MISSING, text: 'getSignProps: CSP is not available' });
  }
  const shownPath = filePath || savePath;
  if (isXmlExtension(extname(savePath))) {
    // Imported only when needed, because the XML library takes long to load.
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
    // Files of this type are also used to exchange certificates, and then contain no signatures.
    if (signers.length === 0) return [{ isNotSigned: true }];
    const signProps: SignerProps[] = [];
    const check = async (signer: cms.Signer, turn: () => Promise<void>): Promise<SignerProps> => {
      try {
        const found = await checkSigner(signedData, signer, shownPath, content, turn);
        return found.isValid === undefined ? found : { ...found, ...checked };
      } catch (error) {
        // If there are several signers, an error with one must not hide the verdicts on the others. An error while the document
        // is being saved is not thrown either, because the window notices the change and checks the signatures again.
        if (signers.length === 1 && !(noted && (await isBeingSaved(noted)))) throw error;
        const title = `Не удалось проверить подпись для файла ${basename(shownPath)}`;
        const reason = causeInWords(report(error, { functionName: 'getSignProps', title }));
        return { ...unchecked(signedData, signer, content, reason), ...checked };
      }
    };
    // Signers are checked in parallel, because a CA may take long to respond.
    await forEachConcurrent(signers, check, (found) => void signProps.push(found));
    if (content === undefined || isChosen) return signProps;
    return await judgeMisfits(signProps, { signedData, signers, shownPath, content });
  } finally {
    signedData.freeContent();
  }
}

/** Returns the state of the document. If it is missing for a moment, the size is -1, so that it differs from any later state. */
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
 * If a detached signature does not fit the document beside it, looks for the document that it was made for. If that is found, the
 * signature is reported as belonging to another document, not as broken.
 */
async function judgeMisfits(
  signProps: readonly SignerProps[],
  { signedData, signers, shownPath, content }: Checked,
): Promise<SignerProps[]> {
  const judged = [...signProps];
  for (const [index, signer] of signers.entries()) {
    const { lastCheck } = signer;
    if (lastCheck?.state !== 'broken' || lastCheck.reason !== 'contentChanged') continue;
    // Searched for each signer, because they may have signed different documents.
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
  // Wait for the earlier signers: the first check reads the document, and the later ones reuse its digest.
  await turn();
  const result = await verifySign(signedData, filePath, content, signer);
  const isValidSign = result?.isValid === true;
  const check = result && signer.lastCheck;
  const isAlgorithmUnknown = check?.state === 'broken' && check.reason === 'algorithmUnknown';
  // If the algorithm is unknown but the certificate is invalid too, show why the certificate is invalid. The algorithm no longer
  // matters then.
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

/** Returns the record of a signer whose signature cannot be checked. */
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

/**
 * Returns false for a ".bin" file that is not a signature, because other programs use this extension too. Throws if any other
 * file is not a signature.
 */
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
