import { access, constants, stat } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { cms, membersOf } from '../../../platform/crypto';
import {
  beforeAllExtensions,
  beforeLastExtension,
  hasSignatureExtension,
  moveCounterBeforeExtensions,
  withoutCounter,
} from '../files';
import { loadAsyncPromise, verifyAsyncPromise } from './OstrelCryptoAPI';

/** Returns the document beside a detached signature: "report.pdf" for "report.pdf.sig". */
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

/** Sets the document of a detached signature. Returns false if the file cannot be read. */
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
 * Finds the document of a detached signature, passes it to `signedData` and returns its path. Uses `originalFile` if given,
 * otherwise searches beside the signature, and tries the first readable file of `others`. Returns undefined for attached
 * signatures, and if there is no document.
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
  // The document may have been deleted after the search has passed it to `signedData`. Remove it there too, because this function
  // reports that there is no document.
  signedData.freeContent();
  return undefined;
}

/**
 * Finds the document by its name. If "договор(1).pdf" exists, "договор(1).pdf.sig" belongs to it, even if the signature is valid
 * for another file. Otherwise, files with similar names are tried, but only count if the signature is valid for them.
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
  const expectedName = moveCounterBeforeExtensions(basename(signaturePath, extname(signaturePath)));
  const decrypted = nearest.find((path) => !isNumbered && basename(path) === expectedName);
  if (decrypted) return decrypted;
  const likely = [...(await likelyDocuments(signaturePath)), ...nearest];
  // The number in "договор(1).pdf.sig" may only mean that this is the second signature of a document. The document may then have
  // any number, so files such as "договор(2).pdf" are tried too.
  const isSecond = withoutCounter(signaturePath).length > 0 && nearest.length === 0;
  for (const path of new Set([...likely, ...(isSecond ? await namesakesBeside(signaturePath) : [])])) {
    if (await isSignedBySomebody(signedData, path)) return path;
  }
  signedData.freeContent();
  return undefined;
}

/**
 * Returns documents with the name that the signature expects, but without its number, or in another Unicode form: macOS stores
 * "й" and "ё" as two characters each.
 */
async function likelyDocuments(signaturePath: string): Promise<string[]> {
  const once = withoutCounter(signaturePath);
  // A numbered signature may get a second number, as in "договор(1)(1).pdf.sig". So try the name with one number less, and
  // without any.
  const unnumbered = [...once, ...once.flatMap(withoutCounter)];
  const respelt = [signaturePath, ...unnumbered].flatMap((path) =>
    ['NFC', 'NFD'].map((form) => join(dirname(path), basename(path).normalize(form))),
  );
  const wanted = new Set([...unnumbered, ...respelt]);
  const found = await Promise.all([...wanted].map(getOriginalDetachedFile));
  return found.flatMap((path) => path ?? []);
}

/** How many numbers to try. There are hardly ever more files with the same name in a folder. */
const NAMESAKES = 10;

/**
 * Returns files beside a signature that have the name of its document, apart from an added number. This program writes
 * "договор(1).pdf", browsers write "договор (1).pdf".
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
 * Returns the document that the signer has signed, if it is beside the signature with another number in its name. `content` is
 * the file with the expected name, which does not fit the signature.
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

/**
 * Whether `path` is a detached signature of another document than `document`. If the two had matching names, `document` would
 * seem to have been changed after signing.
 */
export async function isSignatureOfOther(path: string, document: string, name = path): Promise<boolean> {
  if (!hasSignatureExtension(name)) return false;
  const signedData = new cms.SignedData();
  const isLoaded = await loadAsyncPromise(signedData, path).then(
    () => true,
    () => false,
  );
  if (!isLoaded || !signedData.isDetached()) return false;
  // First compare only the signed digest with `document`. This works even if the signature cannot be checked, because a
  // certificate is missing or the algorithm is unknown.
  const isNamed = membersOf(signedData.signers()).some(({ contentDigest }) => contentDigest !== undefined);
  if (isNamed && (await setDetachedContent(signedData, document))) {
    if (await signedData.isContentOfAll().catch(() => false)) return false;
  }
  return !(await isSignedBySomebody(signedData, document));
}
