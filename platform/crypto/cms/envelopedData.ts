import {
  BerError,
  Tag,
  childrenOf,
  contextTag,
  constructedContextTag,
  integerOf,
  oidOf,
  octetsOf,
  readBer,
} from '../asn1/ber';
import { der, derHeader, derInteger, derOid } from '../asn1/der';
import { concatBytes } from '../bytes';
import type { CertificateData } from '../x509/certificate';
import { readAlgorithm, type AlgorithmIdentifier } from '../x509/signed';
import { matchesCertificate, type CertificateId } from './certificateId';
import { readPlain, type Encoding, type PathOrBytes } from './content';
import { newContentCipher, startDecryption, UnknownEncryption, type ContentCipher } from './contentCiphers';
import { encodeInMemory, writeNewFile, type Sink } from './newFile';
import {
  encodeRecipient,
  MOST_RECIPIENTS,
  readRecipientInfos,
  type KeyHolder,
  type Recipient,
  type RecipientForm,
} from './recipients';
import { DATA, encodeValueStart } from './signedData';
import { openPlain, openStructure } from './source';
import { StructureReader, type Head } from './structureReader';

const ENVELOPED_DATA = '1.2.840.113549.1.7.3';
/** RFC 5083: encrypted data with an authentication code, which is not supported. */
const AUTH_ENVELOPED_DATA = '1.2.840.113549.1.9.16.1.23';
/** The unprotected attribute with the MAC of the content. */
const CONTENT_MAC = '1.2.643.7.1.0.6.1.1';

export interface EncryptRequest {
  readonly from: PathOrBytes;
  readonly recipients: readonly CertificateData[];
  readonly cipher?: ContentCipher;
  readonly encoding?: Encoding;
  /** For recipients with ZODE keys. RSA recipients always get key transport, EC recipients key agreement. */
  readonly recipientForm?: RecipientForm;
}

/** `target` may be the path of the source file. */
export const encryptFile = (request: EncryptRequest, target: string): void =>
  writeNewFile(target, request.encoding ?? 'DER', (file) => encryptInto(request, file));

export const encryptBytes = (request: EncryptRequest): Uint8Array =>
  encodeInMemory(request.encoding ?? 'DER', (sink) => encryptInto(request, sink));

function encryptInto({ from, recipients, cipher = 'zode28147', recipientForm }: EncryptRequest, sink: Sink) {
  if (recipients.length === 0) throw new Error('Не выбраны получатели');
  if (recipients.length > MOST_RECIPIENTS)
    throw new Error(`Зашифровать можно не больше чем для ${MOST_RECIPIENTS} получателей`);
  const { key, algorithm, stream, lengthOf } = newContentCipher(cipher);
  const infos = recipients.map((one) => encodeRecipient(one, key, cipher, recipientForm ?? 'keyTransport'));
  key.fill(0);
  const source = openPlain(from);
  try {
    const length = lengthOf(source.size);
    const content = concatBytes(derOid(DATA), algorithm, derHeader(contextTag(0), length));
    // RFC 5652, 6.1: version 0 if all recipients use key transport, else 2
    const version = infos.every(([tag]) => tag === Tag.sequence) ? 0 : 2;
    const fields = concatBytes(
      derInteger(version),
      der(Tag.set, ...infos),
      encodeValueStart(Tag.sequence, content, length),
    );
    const body = encodeValueStart(
      constructedContextTag(0),
      encodeValueStart(Tag.sequence, fields, length),
      length,
    );
    sink.write(encodeValueStart(Tag.sequence, concatBytes(derOid(ENVELOPED_DATA), body), length));
    readPlain(source, (piece) => sink.write(stream.update(piece)));
    sink.write(stream.final());
  } finally {
    source.close();
  }
}

interface Envelope {
  readonly recipients: readonly Recipient[];
  readonly algorithm: AlgorithmIdentifier;
  readonly content: Head;
  readonly mac: Uint8Array | undefined;
}

function readEnvelope(reader: StructureReader): Envelope {
  const outer = reader.expect(0, Tag.sequence);
  const type = reader.expect(outer.start, Tag.oid);
  const kind = oidOf(readBer(reader.hold(type.at, reader.endOf(type))));
  if (kind === AUTH_ENVELOPED_DATA) throw new UnknownEncryption(kind);
  if (kind !== ENVELOPED_DATA) throw new BerError('Файл не зашифрован');
  const wrap = reader.expect(reader.endOf(type), constructedContextTag(0));
  const body = reader.expect(wrap.start, Tag.sequence);
  const hold = (head: Head) => readBer(reader.hold(head.at, reader.endOf(head)));
  const version = reader.expect(body.start, Tag.integer);
  integerOf(hold(version));
  let infos = reader.head(reader.endOf(version));
  // Skip the sender's certificates
  if (infos.tag === constructedContextTag(0)) infos = reader.head(reader.endOf(infos));
  const info = reader.expect(reader.endOf(infos), Tag.sequence);
  const contentType = reader.expect(info.start, Tag.oid);
  const algorithm = reader.expect(reader.endOf(contentType), Tag.sequence);
  if (reader.endsAt(info, reader.endOf(algorithm))) throw new BerError('The encrypted content is missing');
  const content = reader.head(reader.endOf(algorithm));
  if ((content.tag & ~0x20) !== contextTag(0)) throw new BerError('The encrypted content is missing');
  let at = reader.leave(info, reader.endOf(content));
  const unprotected = reader.endsAt(body, at) ? undefined : reader.expect(at, constructedContextTag(1));
  if (unprotected) at = reader.endOf(unprotected);
  reader.leave(outer, reader.leave(wrap, reader.leave(body, at)));
  const attributes = unprotected ? childrenOf(hold(unprotected)) : [];
  const mac = attributes
    .map((attribute) => childrenOf(attribute))
    .find(([oid]) => oid && oidOf(oid) === CONTENT_MAC)?.[1];
  const [macValue] = mac ? childrenOf(mac) : [];
  return {
    recipients: readRecipientInfos(hold(infos)),
    algorithm: readAlgorithm(hold(algorithm)),
    content,
    mac: macValue && octetsOf(macValue),
  };
}

export function readRecipients(from: PathOrBytes): CertificateId[] {
  const source = openStructure(from);
  try {
    return readEnvelope(new StructureReader(source)).recipients.map(({ id }) => id);
  } finally {
    source.close();
  }
}

export interface DecryptRequest {
  readonly from: PathOrBytes;
  /** Keys to try. Without `refusal`, a key is used only if the file names its certificate. */
  readonly keys: readonly KeyHolder[];
  /**
   * Set if no key is found by the certificates that the file names. Then all `keys` are tried, as the file may name an earlier
   * certificate for one of them. If none fits, this is the error message.
   */
  readonly refusal?: string;
}

export const decryptFile = (request: DecryptRequest, target: string): void =>
  writeNewFile(target, 'DER', (file) => decryptInto(request, file));

export const decryptBytes = (request: DecryptRequest): Uint8Array =>
  encodeInMemory('DER', (sink) => decryptInto(request, sink));

function decryptInto({ from, keys, refusal }: DecryptRequest, sink: Sink): void {
  const source = openStructure(from);
  try {
    const reader = new StructureReader(source);
    const { recipients, algorithm, content, mac } = readEnvelope(reader);
    const key = refusal === undefined ? openKey(recipients, keys) : tryKeys(recipients, keys, refusal);
    const decryptor = startDecryption(algorithm, key);
    key.fill(0);
    reader.eachPiece(content, (piece) => sink.write(decryptor.update(piece)));
    sink.write(decryptor.end(mac));
  } finally {
    source.close();
  }
}

/** Returns the content key from the first entry that opens. A user may have several, for an old and a renewed certificate. */
function openKey(recipients: readonly Recipient[], keys: readonly KeyHolder[]): Uint8Array {
  let failure: unknown;
  for (const recipient of recipients) {
    for (const holder of keys) {
      if (!matchesCertificate(recipient.id, holder.certificate)) continue;
      try {
        return recipient.openWith(holder);
      } catch (error) {
        failure ??= error;
      }
    }
  }
  throw failure ?? new Error('Файл зашифрован не для этих ключей');
}

/** Each trial takes some milliseconds. Without a limit, a letter to a whole company would take minutes. */
const MOST_TRIALS = 1000;

function tryKeys(recipients: readonly Recipient[], keys: readonly KeyHolder[], refusal: string): Uint8Array {
  let trials = 0;
  for (const recipient of recipients) {
    for (const holder of keys) {
      if (++trials > MOST_TRIALS) throw new Error(refusal);
      try {
        return recipient.openWith(holder);
      } catch {
        // The entry was made for another key: try the next key.
      }
    }
  }
  throw new Error(refusal);
}
