/*
 * Signs and encrypts letters as S/MIME. Both ways start by splitting the letter: fields such as
 * From and Subject stay readable outside, while the Content-* fields and the body become the
 * content to protect. The CMS result follows that outer header as base64 and makes a complete
 * letter again, so the output of `signMessage` can be the input of `encryptMessage`. Large letters
 * pass through files in `folder`, which are not deleted here.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { cms, DataFormat, EncryptAlg, pki } from '../../crypto';
import { headerOf, isContentField, splitEntity } from '../mime/fields';
import { toLetterSource, concatStreams, piecesOf, wholeOf, type LetterSource } from '../mime/LetterSource';
import { promisifyCallback, signedContent } from './promisifyCallback';

/** Names of hash algorithms in the `micalg` parameter (RFC 9215, RFC 5751), by OID. */
const HASH_NAMES: Readonly<Record<string, string>> = {
  '1.2.643.7.1.1.2.2': 'gostr3411-2012-256',
  '1.2.643.7.1.1.2.3': 'gostr3411-2012-512',
  '1.2.643.2.2.9': 'gostr3411-94',
  '1.3.14.3.2.26': 'sha-1',
  '2.16.840.1.101.3.4.2.1': 'sha-256',
  '2.16.840.1.101.3.4.2.2': 'sha-384',
  '2.16.840.1.101.3.4.2.3': 'sha-512',
};

/** 57 bytes make a base64 line of 76 characters. */
const BYTES_A_LINE = 57;

async function* base64Lines(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<Buffer> {
  let rest = Buffer.alloc(0);
  const encode = (bytes: Buffer) => Buffer.from(bytes.toString('base64').replace(/.{1,76}/g, '$&\r\n'));
  for await (const piece of pieces) {
    const data = Buffer.concat([rest, piece]);
    // Only full lines are encoded; the remainder waits for the next piece. With pieces of 100
    // bytes, the first gives 57 and keeps 43, the second makes 143, gives 114 and keeps 29. As 57
    // is divisible by 3, no `=` padding appears before the end.
    const whole = data.length - (data.length % BYTES_A_LINE);
    yield encode(data.subarray(0, whole));
    rest = data.subarray(whole);
  }
  yield encode(rest);
}

/**
 * Joining the final `\r\n` to the lines before it gives two line ends, and the second is the blank
 * line that ends the header.
 */
const attached = (type: string, name: string): string =>
  [
    `Content-Type: ${type}; name="${name}"`,
    'Content-Transfer-Encoding: base64',
    `Content-Disposition: attachment; filename="${name}"`,
    '\r\n',
  ].join('\r\n');

/** Splits a letter into the header that stays readable, and the content to sign or encrypt: the Content-* fields and the body. */
async function splitContent(letter: LetterSource, folder: string) {
  const { fields, body } = await splitEntity(await wholeOf(letter));
  const contentFields = headerOf(fields.filter(isContentField));
  return {
    header: headerOf(fields.filter((field) => !isContentField(field))),
    content: await toLetterSource(concatStreams(contentFields, '\r\n', piecesOf(body)), folder),
  };
}

/** Signs the letter with this certificate (PEM). The provider must have its private key. */
export async function signMessage(
  letter: LetterSource,
  certificate: string,
  folder: string,
): Promise<LetterSource> {
  const { header, content } = await splitContent(letter, folder);
  const signedData = new cms.SignedData();
  // The signature leaves the content out, since that travels in the first part of the
  // `multipart/signed`.
  signedData.policies = ['detached'];
  signedData.content = signedContent(content);
  await promisifyCallback((done) =>
    signedData.signAsync(pki.Certificate.import(Buffer.from(certificate)), done),
  );
  // Read from the finished signature, so `micalg` names the hash that was really used.
  const hash = HASH_NAMES[signedData.signers(0).signatureDigestAlgorithm] ?? 'unknown';
  const boundary = `signed-${randomUUID()}`;
  const type = `Content-Type: multipart/signed; protocol="application/pkcs7-signature";\r\n micalg="${hash}"; boundary="${boundary}"`;
  const signature = await wholeOf({ content: signedData.export() });
  // The content must go out byte for byte as it was signed. The `\r\n` before the second boundary
  // belongs to the boundary, not to the content.
  const parts = concatStreams(
    header,
    `${type}\r\n\r\n--${boundary}\r\n`,
    piecesOf(await wholeOf(content)),
    `\r\n--${boundary}\r\n`,
    attached('application/pkcs7-signature', 'smime.p7s'),
    base64Lines(piecesOf(signature)),
    `\r\n--${boundary}--\r\n`,
  );
  return toLetterSource(parts, folder);
}

/**
 * Encrypts the letter for these certificates (PEM), whose key usage must match the policy. Uses AES if no recipient has a
 * certificate with a ZODE key.
 */
export async function encryptMessage(
  letter: LetterSource,
  recipients: readonly string[],
  keyUsagePolicy: string,
  folder: string,
): Promise<LetterSource> {
  const { header, content } = await splitContent(letter, folder);
  const certificates = new pki.CertificateCollection();
  for (const recipient of recipients) certificates.push(pki.Certificate.import(Buffer.from(recipient)));
  const cipher = new pki.Cipher();
  cipher.kuPolicy = keyUsagePolicy;
  cipher.recipientsCerts = certificates;
  // One ZODE key among several others makes this false and selects ZODE_28147 for the whole
  // letter; an empty list makes it true. `items(index)` fits because the certificates were added
  // in the order of `recipients`.
  const hasNoZodeKey = recipients.every((_, index) => !isZode(certificates.items(index)));
  const algorithm = hasNoZodeKey ? EncryptAlg.AES_256 : EncryptAlg.ZODE_28147;
  const envelope = await encrypt(cipher, content, algorithm, folder);
  const type = 'application/pkcs7-mime; smime-type=enveloped-data';
  const parts = concatStreams(
    header,
    attached(type, 'smime.p7m'),
    base64Lines(piecesOf(await wholeOf(envelope))),
  );
  return toLetterSource(parts, folder);
}

/**
 * The dot at the end keeps out numbers that only begin with 643, as in 1.2.6431.
 */
const isZode = ({ publicKeyAlgorithm }: pki.Certificate): boolean =>
  publicKeyAlgorithm.startsWith('1.2.643.');

/**
 * Keeps the form of its input: a letter in memory is encrypted in memory, one in a file goes to a
 * new file.
 */
async function encrypt(
  cipher: pki.Cipher,
  letter: LetterSource,
  algorithm: EncryptAlg,
  folder: string,
): Promise<LetterSource> {
  if ('content' in letter) {
    const { content } = letter;
    return { content: await promisifyCallback((done) => cipher.encryptBytesAsync(content, done, algorithm)) };
  }
  const file = join(folder, randomUUID());
  // Binary DER, because `base64Lines` encodes the result afterwards.
  await promisifyCallback((done) => cipher.encryptAsync(letter.file, file, done, algorithm, DataFormat.DER));
  return { file };
}
