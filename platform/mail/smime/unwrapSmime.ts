import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { cms, DataFormat, membersOf, pki } from '../../crypto';
import { isOutOfResources } from '../isOutOfResources';
import { crlfPieces } from '../mime/crlf';
import { isContentField, splitEntity, structuredField, type Entity } from '../mime/fields';
import { gather, piecesOf, wholeOf, type LetterSource, type Stretch } from '../mime/LetterSource';
import { unwrapGatewayNotice } from './unwrapGatewayNotice';
import { isNamedAsFile, protectionOf } from './protectionOf';
import { promisifyCallback, signedContent } from './promisifyCallback';
import { signedParts } from './signedParts';

/** What the signatures and envelopes of a letter have shown. */
export interface Protection {
  readonly isSigned: boolean;
  /** All its signatures are right. Whose they are, and whether that is to be trusted, the certificate tells. */
  readonly verifyResult: boolean;
  /** PEM text; of the signature that is nearest to the content, and of the first who has signed there. */
  readonly signerCertificate?: string;
  /** PEM texts of those who have signed with him. */
  readonly cosignerCertificates?: readonly string[];
  /** PEM texts of the authorities that this signature brings along: they help to find the issuers, and prove nothing. */
  readonly signerIssuers?: readonly string[];
  readonly signingTime?: Date;
  readonly isEncrypted: boolean;
  readonly decryptResult: boolean;
}

/** What was found around the content, and the content itself when it could be got at. */
interface Layer {
  readonly found: Partial<Protection>;
  readonly inside?: Stretch;
}

/** Signed, encrypted and signed again is what programs make. More only keeps the reader busy. */
const MAX_LAYERS = 5;

interface OpenedLetter {
  readonly inside: Entity;
  /** Texts beside the protected letter, which no signature covers. */
  readonly lines: readonly Entity[];
  readonly protection: Protection;
}

/** Takes signatures and envelopes off a letter, one after another. What does not open stays as it is. */
export async function unwrapSmime(letter: Stretch, folder: string): Promise<OpenedLetter> {
  let inside = await splitEntity(letter);
  let lines: readonly Entity[] = [];
  let protection: Protection = {
    isSigned: false,
    verifyResult: false,
    isEncrypted: false,
    decryptResult: false,
  };
  for (let count = 0; count < MAX_LAYERS; count++) {
    // Whoever adds a line on the way cannot read what is inside: further in, all parts are the sender's own.
    const amongLines = count === 0 ? await unwrapGatewayNotice(inside) : undefined;
    const layer = await openLayer(amongLines?.letter ?? inside, folder);
    // The lines may be a letter that brings an encrypted document.
    if (!layer || (amongLines && !layer.inside && isNamedAsFile(amongLines.letter))) break;
    if (amongLines) ({ letter: inside, lines } = amongLines);
    // One wrong signature is enough: somebody has changed the letter on its way.
    const wasWrong = protection.isSigned && !protection.verifyResult;
    protection = { ...protection, ...layer.found };
    if (wasWrong) protection = { ...protection, verifyResult: false };
    if (!layer.inside) break;
    inside = await contentOf(layer.inside);
  }
  return { inside, lines, protection };
}

/**
 * Any signed file can be sent as a letter. One that does not tell its type is a plain text as a whole: taken for a header,
 * its first paragraph would go unseen, and the signature would still be right.
 */
async function contentOf(content: Stretch): Promise<Entity> {
  const entity = await splitEntity(content);
  return entity.fields.some(isContentField) ? entity : { fields: [], body: content };
}

async function openLayer(entity: Entity, folder: string): Promise<Layer | undefined> {
  const kind = await protectionOf(entity);
  if (!kind) return undefined;
  if (kind === 'signed beside') {
    return openSigned(entity, structuredField(entity, 'content-type').params.boundary ?? '', folder);
  }
  const data = await gather(piecesOf(entity.body), folder);
  const layer = await (kind === 'signed' ? openEnclosed(data, folder) : openEnvelope(data, folder));
  return layer?.inside && isNamedAsFile(entity) && !(await isLetter(layer.inside)) ? undefined : layer;
}

/** Of what comes under the name of a file. A letter tells the type of its text, and nothing of its sender: that stands outside. */
async function isLetter(content: Stretch): Promise<boolean> {
  const { fields } = await splitEntity(content);
  return fields.some(isContentField) && !fields.some(({ name }) => name === 'from');
}

async function openSigned({ body }: Entity, boundary: string, folder: string): Promise<Layer> {
  const parts = await signedParts(body, boundary);
  if (!parts) return { found: { isSigned: true, verifyResult: false } };
  const { signed: inside, signature } = parts;
  const found = await tryTo(folder, async () => {
    const signedData = await load(await gather(piecesOf((await splitEntity(signature)).body), folder));
    // A content inside the signature would be checked in place of what the letter shows.
    if (signedData.isContentAvailable) throw new Error('The signature brings a content of its own');
    signedData.content = signedContent(await gather(crlfPieces(piecesOf(inside)), folder));
    return check(signedData, folder);
  });
  return { found: found ?? { isSigned: true, verifyResult: false }, inside };
}

async function openEnclosed(data: LetterSource, folder: string): Promise<Layer | undefined> {
  const signedData = await tryTo(folder, () => load(data));
  // A structure that only brings certificates is a file like any other.
  if (!signedData?.isContentAvailable || signedData.signers().length === 0) return undefined;
  const found = (await tryTo(folder, () => check(signedData, folder))) ?? {
    isSigned: true,
    verifyResult: false,
  };
  const inside = await tryTo(folder, async () => {
    if ('content' in data) return wholeOf({ content: signedData.content!.data as Uint8Array });
    const file = join(folder, randomUUID());
    await promisifyCallback((done) => signedData.writeContent(file, done));
    return wholeOf({ file });
  });
  return { found, inside };
}

async function openEnvelope(data: LetterSource, folder: string): Promise<Layer> {
  const cipher = new pki.Cipher();
  const inside = await tryTo(folder, async () => {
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

/** More than any letter has; each one is checked and kept with it. */
const MAX_SIGNERS = 20;

async function check(signedData: cms.SignedData, folder: string): Promise<Partial<Protection>> {
  const signers = membersOf(signedData.signers()).sort((a, b) => signedAt(a) - signedAt(b));
  if (signers.length > MAX_SIGNERS) throw new Error('Too many have signed');
  const [first] = signers;
  const certificates = signers.flatMap((signer) => signer.findCertificate() ?? []);
  // When one is missing nobody can tell whether the letter is still as they have signed it.
  const isComplete = certificates.length === signers.length;
  const [signerCertificate, ...cosignerCertificates] = isComplete ? certificates.map(pemOf) : [];
  return {
    isSigned: true,
    verifyResult:
      (await tryTo(folder, () => promisifyCallback<boolean>((done) => signedData.verifyAsync(done)))) ??
      false,
    signerCertificate,
    cosignerCertificates,
    signerIssuers: authoritiesIn(first!.certificateValues),
    signingTime: first!.signingTime,
  };
}

const signedAt = ({ signingTime }: cms.Signer): number => signingTime?.getTime() ?? Infinity;

const pemOf = (certificate: pki.Certificate): string => certificate.export(DataFormat.PEM).toString('latin1');

/** No chain is longer, and no honest certificate as large. */
const MAX_AUTHORITIES = 16;
const MAX_CERTIFICATE_BYTES = 1 << 16;

const authoritiesIn = (certificates: pki.CertificateCollection): string[] =>
  membersOf(certificates)
    .filter(({ isCA, data }) => isCA && data.der.length <= MAX_CERTIFICATE_BYTES)
    .slice(0, MAX_AUTHORITIES)
    .map(pemOf);

/**
 * Nothing when it fails twice: the letter then shows that by itself. Once it may be a thread that has ended, which says nothing
 * about the letter, and neither does a file that has gone from the folder.
 */
async function tryTo<T>(folder: string, work: () => Promise<T>): Promise<T | undefined> {
  for (let isAgain = false; ; isAgain = true)
    try {
      return await work();
    } catch (error) {
      if (isOutOfResources(error) || String(error).includes(folder)) throw error;
      if (isAgain) return undefined;
    }
}
