import { access, constants, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { cms, membersOf } from '../../../platform/crypto';
import { beforeAllExtensions, beforeLastExtension, hasSignatureExtension, withoutCounter } from '../files';
import { loadAsyncPromise, verifyAsyncPromise } from './OstrelCryptoAPI';

/** The document of a detached signature lies beside it: report.pdf for report.pdf.sig. */
export async function getOriginalDetachedFile(signaturePath: string): Promise<string | undefined> {
  const extension = extname(signaturePath);
  if (extension === '') return undefined;
  const path = signaturePath.slice(0, -extension.length);
  return (await isReadable(path)) ? path : undefined;
}

async function isReadable(path: string): Promise<boolean> {
  try {
    await access(path, constants.R_OK);
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}

/** Never fails; tells whether the signed data has its content now. */
export async function setDetachedContent(signedData: cms.SignedData, contentPath: string): Promise<boolean> {
  try {
    await access(contentPath, constants.R_OK);
    signedData.content = { type: cms.SignedDataContentType.url, data: contentPath };
    return true;
  } catch {
    return false;
  }
}

/**
 * Gives a detached signature the document that it was made for, and tells which one that is: the given file, else one
 * that lies beside the signature, else the first of `others` that is there, if it has the name that the signature expects or if the
 * signature fits. An attached signature has its document in itself, and says nothing about any file.
 */
export async function provideContent(
  signedData: cms.SignedData,
  signaturePath: string,
  originalFile: string | undefined,
  others: readonly string[] = [],
): Promise<string | undefined> {
  if (!signedData.isDetached()) return undefined;
  const path = originalFile ?? (await findDetachedContent(signedData, signaturePath, others));
  if (path !== undefined && (await setDetachedContent(signedData, path))) return path;
  // One that has gone since it was found could be back in a moment, and would count without being named.
  signedData.freeContent();
  return undefined;
}

/**
 * "договор(1).pdf.sig" belongs to "договор(1).pdf": a signature that is valid for another file would make that one look
 * signed. Without such a file others are likely, and count when the signature says so: shown as changed, they would be a
 * false alarm.
 */
async function findDetachedContent(
  signedData: cms.SignedData,
  signaturePath: string,
  others: readonly string[],
): Promise<string | undefined> {
  const isNumbered = extname(signaturePath).endsWith(')');
  const namesake = isNumbered ? undefined : await getOriginalDetachedFile(signaturePath);
  if (namesake) return namesake;
  const areThere = await Promise.all(others.map(isReadable));
  const nearest = others.filter((_, index) => areThere[index]).slice(0, 1);
  const expectedName = basename(signaturePath, extname(signaturePath));
  const decrypted = nearest.find((path) => !isNumbered && basename(path) === expectedName);
  if (decrypted) return decrypted;
  const likely = [...(await likelyDocuments(signaturePath)), ...nearest];
  // The second signature of a document has a number, and where others of its name lie, the document has another one.
  const isSecond = withoutCounter(signaturePath).length > 0 && nearest.length === 0;
  for (const path of new Set([...likely, ...(isSecond ? await namesakesBeside(signaturePath) : [])])) {
    if (await isSignedBySomebody(signedData, path)) return path;
  }
  signedData.freeContent();
  return undefined;
}

/**
 * The document that has several numbered signatures, and files whose names are written with other bytes, as on a Mac: there "й" and
 * "ё" are two characters each.
 */
async function likelyDocuments(signaturePath: string): Promise<string[]> {
  const once = withoutCounter(signaturePath);
  // Among others of its name, a numbered signature gets a second number.
  const unnumbered = [...once, ...once.flatMap(withoutCounter)];
  const respelt = [signaturePath, ...unnumbered].flatMap((path) =>
    ['NFC', 'NFD'].map((form) => join(dirname(path), basename(path).normalize(form))),
  );
  const wanted = new Set([...unnumbered, ...respelt]);
  const found = await Promise.all([...wanted].map(getOriginalDetachedFile));
  return found.flatMap((path) => path ?? []);
}

/** Hardly ever do more files of one name meet in a folder. */
const NAMESAKES = 10;

/**
 * Files beside a signature whose names differ from its document's only in a number: this program writes "договор(1).pdf", browsers write
 * "договор (1).pdf".
 */
async function namesakesBeside(signaturePath: string): Promise<string[]> {
  const beside = signaturePath.slice(0, -extname(signaturePath).length);
  const once = withoutCounter(beside);
  const numbered = [beside, ...once, ...once.flatMap(withoutCounter)].flatMap((path) =>
    [beforeAllExtensions, beforeLastExtension].flatMap((naming) =>
      Array.from({ length: NAMESAKES }, (_, count) => naming(path, count)),
    ),
  );
  const paths = [...new Set(numbered)];
  const areThere = await Promise.all(paths.map(isReadable));
  return paths.filter((_, index) => areThere[index]);
}

/**
 * Where files of one name have met, a signature may lie beside the document of another one, and its own has a number. Gives the document
 * that the signer has signed instead of `content`, when that lies there.
 */
export async function findOtherDocument(
  signedData: cms.SignedData,
  signer: cms.Signer,
  signaturePath: string,
  content: string,
): Promise<string | undefined> {
  for (const path of await namesakesBeside(signaturePath)) {
    if (path !== content && (await isSignedBySomebody(signedData, path, [signer]))) return path;
  }
  return undefined;
}

async function isSignedBySomebody(
  signedData: cms.SignedData,
  contentPath: string,
  signers?: readonly cms.Signer[],
): Promise<boolean> {
  if (!(await setDetachedContent(signedData, contentPath))) return false;
  for (const signer of signers ?? membersOf(signedData.signers())) {
    const isSigned = await verifyAsyncPromise(signedData, contentPath, undefined, signer).then(
      ({ isValid }) => isValid,
      () => false,
    );
    if (isSigned) return true;
  }
  return false;
}

/** Whether the file is a detached signature, and not of this document: beside it, the document would seem changed. */
export async function isSignatureOfOther(path: string, document: string, name = path): Promise<boolean> {
  if (!hasSignatureExtension(name)) return false;
  const signedData = new cms.SignedData();
  const isLoaded = await loadAsyncPromise(signedData, path).then(
    () => true,
    () => false,
  );
  if (!isLoaded || !signedData.isDetached()) return false;
  // It names its document also when nobody can check it, since its certificate is missing or its algorithm unknown.
  const isNamed = membersOf(signedData.signers()).some(({ contentDigest }) => contentDigest !== undefined);
  if (isNamed && (await setDetachedContent(signedData, document))) {
    if (await signedData.isContentOfAll().catch(() => false)) return false;
  }
  return !(await isSignedBySomebody(signedData, document));
}
