import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { cms, DataFormat, membersOf, pki } from '../../crypto';
import { isOutOfResources } from '../isOutOfResources';
import { crlfPieces } from '../mime/crlf';
import { isContentField, splitEntity, structuredField, type Entity } from '../mime/fields';
import { toLetterSource, piecesOf, wholeOf, type LetterSource, type SourceRange } from '../mime/LetterSource';
import { unwrapGatewayNotice } from './unwrapGatewayNotice';
import { isNamedAsFile, protectionOf } from './protectionOf';
import { promisifyCallback, signedContent } from './promisifyCallback';
import { signedParts } from './signedParts';

/** The result of verifying and decrypting a letter. */
export interface Protection {
  readonly isSigned: boolean;
  /** Whether all signatures are valid. It does not say whether the signers can be trusted. */
  readonly verifyResult: boolean;
  /** PEM. The certificate of the innermost signature; if that has several signers, of the first one. */
  readonly signerCertificate?: string;
  /** PEM. The certificates of the other signers. */
  readonly cosignerCertificates?: readonly string[];
  /** PEM. CA certificates that the signature contains. They help to find the issuers, but are not trusted. */
  readonly signerIssuers?: readonly string[];
  readonly signingTime?: Date;
  readonly isEncrypted: boolean;
  readonly decryptResult: boolean;
}

/** The result of opening one signature or envelope, and its content unless that failed. */
interface Layer {
  readonly found: Partial<Protection>;
  readonly inside?: SourceRange;
}

/** Programs sign, encrypt and sign again at most. More layers would only cost time. */
const MAX_LAYERS = 5;

interface OpenedLetter {
  readonly inside: Entity;
  /** Text around the protected letter that no signature covers. */
  readonly lines: readonly Entity[];
  readonly protection: Protection;
}

/** Removes signatures and encryption layer by layer. Stops at a layer that cannot be opened. */
export async function unwrapSmime(letter: SourceRange, folder: string): Promise<OpenedLetter> {
  let inside = await splitEntity(letter);
  let lines: readonly Entity[] = [];
  let protection: Protection = {
    isSigned: false,
    verifyResult: false,
    isEncrypted: false,
    decryptResult: false,
  };
  for (let count = 0; count < MAX_LAYERS; count++) {
    // Gateways can only add text around the outermost layer. Further inside, all parts come from the sender.
    const amongLines = count === 0 ? await unwrapGatewayNotice(inside) : undefined;
    const layer = await openLayer(amongLines?.letter ?? inside, folder);
    // `amongLines.letter` may be an encrypted document instead of the letter itself. If it has the file name of a document and
    // cannot be opened, it stays an attachment, and the text around it is shown as the letter.
    if (!layer || (amongLines && !layer.inside && isNamedAsFile(amongLines.letter))) break;
    if (amongLines) ({ letter: inside, lines } = amongLines);
    // A single invalid signature makes the result invalid, because the letter was changed on its way.
    const wasWrong = protection.isSigned && !protection.verifyResult;
    protection = { ...protection, ...layer.found };
    if (wasWrong) protection = { ...protection, verifyResult: false };
    if (!layer.inside) break;
    inside = await contentOf(layer.inside);
  }
  return { inside, lines, protection };
}

/**
 * Any signed file can be sent as a letter. Without Content-* fields, the whole file is plain text: if its first paragraph were
 * read as a header, it would be hidden although the signature is valid.
 */
async function contentOf(content: SourceRange): Promise<Entity> {
  const entity = await splitEntity(content);
  return entity.fields.some(isContentField) ? entity : { fields: [], body: content };
}

async function openLayer(entity: Entity, folder: string): Promise<Layer | undefined> {
  const kind = await protectionOf(entity);
  if (!kind) return undefined;
  if (kind === 'signed beside') {
    return openSigned(entity, structuredField(entity, 'content-type').params.boundary ?? '', folder);
  }
  const data = await toLetterSource(piecesOf(entity.body), folder);
  const layer = await (kind === 'signed' ? openEnclosed(data, folder) : openEnvelope(data, folder));
  return layer?.inside && isNamedAsFile(entity) && !(await isLetter(layer.inside)) ? undefined : layer;
}

/**
 * Whether a signed or encrypted file contains the content of this letter, which has Content-* fields, but no From field: the
 * sender is in the outer header. A file with both is another letter, sent as an attachment.
 */
async function isLetter(content: SourceRange): Promise<boolean> {
  const { fields } = await splitEntity(content);
  return fields.some(isContentField) && !fields.some(({ name }) => name === 'from');
}

async function openSigned({ body }: Entity, boundary: string, folder: string): Promise<Layer> {
  const parts = await signedParts(body, boundary);
  if (!parts) return { found: { isSigned: true, verifyResult: false } };
  const { signed: inside, signature } = parts;
  const found = await tryTwice(folder, async () => {
    const signedData = await load(
      await toLetterSource(piecesOf((await splitEntity(signature)).body), folder),
    );
    // Content inside the signature would be verified instead of the text that the letter shows.
    if (signedData.isContentAvailable) throw new Error('The signature brings a content of its own');
    signedData.content = signedContent(await toLetterSource(crlfPieces(piecesOf(inside)), folder));
    return check(signedData, folder);
  });
  return { found: found ?? { isSigned: true, verifyResult: false }, inside };
}

async function openEnclosed(data: LetterSource, folder: string): Promise<Layer | undefined> {
  const signedData = await tryTwice(folder, () => load(data));
  // A structure that only contains certificates is an ordinary file.
  if (!signedData?.isContentAvailable || signedData.signers().length === 0) return undefined;
  const found = (await tryTwice(folder, () => check(signedData, folder))) ?? {
    isSigned: true,
    verifyResult: false,
  };
  const inside = await tryTwice(folder, async () => {
    if ('content' in data) return wholeOf({ content: signedData.content!.data as Uint8Array });
    const file = join(folder, randomUUID());
    await promisifyCallback((done) => signedData.writeContent(file, done));
    return wholeOf({ file });
  });
  return { found, inside };
}

async function openEnvelope(data: LetterSource, folder: string): Promise<Layer> {
  const cipher = new pki.Cipher();
  const inside = await tryTwice(folder, async () => {
    if ('content' in data) {
      const content = await promisifyCallback<Uint8Array>((done) =>
        cipher.decryptBytesAsync(data.content, done),
      );
      return wholeOf({ content });
    }
    const file = join(folder, randomUUID());
    await promisifyCallback((done) => cipher.decryptAsync(data.file, file, done));
    return wholeOf({ file });
  });
  return { found: { isEncrypted: true, decryptResult: inside !== undefined }, inside };
}

async function load(data: LetterSource): Promise<cms.SignedData> {
  const signedData = new cms.SignedData();
  await promisifyCallback((done) =>
    'file' in data
      ? signedData.loadAsync(data.file, undefined, done)
      : signedData.importAsync(data.content, undefined, done),
  );
  return signedData;
}

/** More than any real letter has. Without a limit, a letter with thousands of signers would take long to verify. */
const MAX_SIGNERS = 20;

async function check(signedData: cms.SignedData, folder: string): Promise<Partial<Protection>> {
  const signers = membersOf(signedData.signers()).sort((a, b) => signedAt(a) - signedAt(b));
  if (signers.length > MAX_SIGNERS) throw new Error('Too many have signed');
  const [first] = signers;
  const certificates = signers.flatMap((signer) => signer.findCertificate() ?? []);
  // If a certificate is missing, the signatures cannot be verified, so no signer is returned.
  const isComplete = certificates.length === signers.length;
  const [signerCertificate, ...cosignerCertificates] = isComplete ? certificates.map(pemOf) : [];
  return {
    isSigned: true,
    verifyResult:
      (await tryTwice(folder, () => promisifyCallback<boolean>((done) => signedData.verifyAsync(done)))) ??
      false,
    signerCertificate,
    cosignerCertificates,
    signerIssuers: authoritiesIn(first!.certificateValues),
    signingTime: first!.signingTime,
  };
}

const signedAt = ({ signingTime }: cms.Signer): number => signingTime?.getTime() ?? Infinity;

const pemOf = (certificate: pki.Certificate): string => certificate.export(DataFormat.PEM).toString('latin1');

/** Real certificate chains are shorter, and real certificates smaller. */
const MAX_AUTHORITIES = 16;
const MAX_CERTIFICATE_BYTES = 1 << 16;

const authoritiesIn = (certificates: pki.CertificateCollection): string[] =>
  membersOf(certificates)
    .filter(({ isCA, data }) => isCA && data.der.length <= MAX_CERTIFICATE_BYTES)
    .slice(0, MAX_AUTHORITIES)
    .map(pemOf);

/**
 * Tries twice, because a worker thread may have ended the first time; returns undefined if both fail. Throws if the computer is
 * out of resources or a file in `folder` is missing, which says nothing about the letter.
 */
async function tryTwice<T>(folder: string, work: () => Promise<T>): Promise<T | undefined> {
  for (let isAgain = false; ; isAgain = true)
    try {
      return await work();
    } catch (error) {
      if (isOutOfResources(error) || String(error).includes(folder)) throw error;
      if (isAgain) return undefined;
    }
}
