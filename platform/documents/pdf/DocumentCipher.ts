/*
 * Derives the file key of an encrypted PDF from the empty password, then encrypts and decrypts
 * single strings and streams with it. The constructor reads the encryption settings and fixes one
 * method for strings and one for streams. V2 and AESV2 mix the reference of the containing object
 * into the key, so callers must pass that reference; AESV3 uses the file key directly. V2 is RC4,
 * while the AES methods use CBC mode and keep the start block in front of the data.
 */
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { PDFBool, PDFDict, PDFHexString, PDFName, PDFNumber, type PDFRef, PDFString } from '@cantoo/pdf-lib';

/** The bit of the permissions "P" that allows annotations without the owner password (ISO 32000-1, table 22). */
const MAY_ANNOTATE = 1 << 5;

/** Replaces the empty password (ISO 32000-1, 7.6.3.3). */
const PADDING = Buffer.from('28bf4e5e4e758a4164004e56fffa01082e2e00b6d0683e802f0ca9fe6453697a', 'hex');

/** The block length of AES in bytes. */
const BLOCK = 16;

type Method = 'V2' | 'AESV2' | 'AESV3' | 'None';

/**
 * The encryption of a PDF that opens without a password. Objects that are added must be encrypted like the others, or
 * readers could not show them.
 */
export class DocumentCipher {
  private readonly key: Buffer;
  private readonly strings: Method;
  private readonly streams: Method;

  constructor(
    private readonly settings: PDFDict,
    fileId: Uint8Array,
  ) {
    const version = this.number('V');
    // Below version 4 both kinds of data use RC4; from 4 on, StrF and StmF name filters that are
    // listed under CF.
    this.strings = version < 4 ? 'V2' : this.methodOf('StrF');
    this.streams = version < 4 ? 'V2' : this.methodOf('StmF');
    this.key = version < 5 ? this.keyFromPadding(fileId) : this.keyFromSalt();
  }

  get mayAnnotate(): boolean {
    // A missing P counts as 0 and forbids annotations. The operator works on 32 bits, so -44 and
    // 4294967252 mean the same: the bit worth 32 is clear, and the answer is false.
    return (this.number('P') & MAY_ANNOTATE) !== 0;
  }

  encryptString = (bytes: Uint8Array, ref: PDFRef): Buffer => this.encrypt(this.strings, bytes, ref);
  encryptStream = (bytes: Uint8Array, ref: PDFRef): Buffer => this.encrypt(this.streams, bytes, ref);

  decryptString = (bytes: Uint8Array, ref: PDFRef): Buffer => this.decrypt(this.strings, bytes, ref);
  decryptStream = (bytes: Uint8Array, ref: PDFRef): Buffer => this.decrypt(this.streams, bytes, ref);

  private encrypt(method: Method, bytes: Uint8Array, ref: PDFRef): Buffer {
    if (method === 'None') return Buffer.from(bytes);
    const key = this.keyOf(method, ref);
    if (method === 'V2') return rc4(key, bytes);
    // Random for each call, so equal input gives different output. It goes in front, where
    // `decrypt` looks for it: 20 bytes become 16 + 32 = 48.
    const start = randomBytes(BLOCK);
    const cipher = createCipheriv(`aes-${key.length * 8}-cbc`, key, start);
    return Buffer.concat([start, cipher.update(bytes), cipher.final()]);
  }

  /**
   * Must return the same bytes as the decryption of pdf-lib, because `XrefObjects` compares the two. This includes data that
   * was never encrypted, such as signatures, which pdf-lib "decrypts" as well.
   */
  private decrypt(method: Method, bytes: Uint8Array, ref: PDFRef): Buffer {
    if (method === 'None') return Buffer.from(bytes);
    const key = this.keyOf(method, ref);
    if (method === 'V2') return rc4(key, bytes);
    const end = bytes.length - (bytes.length % BLOCK);
    // Nothing follows the start block. For longer data, `plain` below holds at least one block and
    // so has a last byte.
    if (end <= BLOCK) return Buffer.alloc(0);
    const decipher = createDecipheriv(`aes-${key.length * 8}-cbc`, key, bytes.subarray(0, BLOCK));
    // Automatic padding would throw on data that was never encrypted, so the padding is checked by
    // hand.
    const plain = decipher.setAutoPadding(false).update(bytes.subarray(BLOCK, end));
    const padding = plain.at(-1)!;
    // If the last five bytes are all 5, five bytes are cut off. A last byte of 0 removes nothing,
    // whatever comes before it.
    const isPadded = padding <= BLOCK && plain.subarray(-padding).every((byte) => byte === padding);
    return isPadded ? plain.subarray(0, plain.length - padding) : plain;
  }

  private keyOf(method: Method, { objectNumber, generationNumber }: PDFRef): Buffer {
    if (method === 'AESV3') return this.key;
    const number = Buffer.alloc(5);
    number.writeUIntLE(objectNumber, 0, 3);
    number.writeUIntLE(generationNumber, 3, 2);
    const salt = Buffer.from(method === 'AESV2' ? 'sAlT' : '');
    // The digest has 16 bytes, which caps the result: a key of 5 bytes gives 10, but one of 16
    // gives 16, not 21.
    return md5(this.key, number, salt).subarray(0, this.key.length + 5);
  }

  private number(name: string): number {
    return this.settings.lookupMaybe(PDFName.of(name), PDFNumber)?.asNumber() ?? 0;
  }

  private bytes(name: string): Uint8Array {
    return this.settings.lookup(PDFName.of(name), PDFString, PDFHexString).asBytes();
  }

  private methodOf(use: string): Method {
    const filter = this.settings.lookupMaybe(PDFName.of(use), PDFName);
    const filters = this.settings.lookupMaybe(PDFName.of('CF'), PDFDict);
    const method = filter && filters?.lookupMaybe(filter, PDFDict)?.lookupMaybe(PDFName.of('CFM'), PDFName);
    // A filter that is missing or not listed under CF ends here as None, and its data passes
    // through unchanged.
    return (method?.decodeText() as Method | undefined) ?? 'None';
  }

  /** ISO 32000-1, algorithm 2. */
  private keyFromPadding(fileId: Uint8Array): Buffer {
    const revision = this.number('R');
    const permissions = Buffer.alloc(4);
    // Brings an unsigned P into the signed range, because `writeInt32LE` throws on larger numbers.
    permissions.writeInt32LE(this.number('P') | 0);
    const isAllEncrypted =
      this.settings.lookupMaybe(PDFName.of('EncryptMetadata'), PDFBool)?.asBoolean() ?? true;
    const mark = revision >= 4 && !isAllEncrypted ? Buffer.alloc(4, 0xff) : Buffer.alloc(0);
    // Length counts bits: 40 gives 5 bytes. Without it, or from version 4 on, the key has 16
    // bytes.
    const length = revision < 3 ? 5 : (this.number('V') < 4 && this.number('Length') / 8) || 16;
    let key = md5(PADDING, this.bytes('O').subarray(0, 32), permissions, fileId, mark).subarray(0, length);
    for (let round = 0; revision >= 3 && round < 50; round++) key = md5(key).subarray(0, length);
    return key;
  }

  /** ISO 32000-2, algorithm 2.A. */
  private keyFromSalt(): Buffer {
    const salt = this.bytes('U').subarray(40, 48);
    const key = this.number('R') < 6 ? sha(256, salt) : hardenedHash(salt);
    const decipher = createDecipheriv('aes-256-cbc', key, Buffer.alloc(16)).setAutoPadding(false);
    return Buffer.concat([decipher.update(this.bytes('UE')), decipher.final()]);
  }
}

function hash(name: string, ...parts: readonly Uint8Array[]): Buffer {
  const sum = createHash(name);
  for (const part of parts) sum.update(part);
  return sum.digest();
}
const md5 = (...parts: readonly Uint8Array[]): Buffer => hash('md5', ...parts);
const sha = (bits: number, bytes: Uint8Array): Buffer => hash(`sha${bits}`, bytes);

/** ISO 32000-2, algorithm 2.B, for an empty password. */
function hardenedHash(salt: Uint8Array): Buffer {
  let key = sha(256, salt);
  // At the check, `round` is the number of rounds done. After 64, a last byte of 32 or less ends
  // the loop. A byte is at most 255, so it stops after 287 rounds at the latest.
  for (let round = 0, last = 0; round < 64 || last > round - 32; round++) {
    const cipher = createCipheriv('aes-128-cbc', key.subarray(0, 16), key.subarray(16, 32));
    const encrypted = cipher.setAutoPadding(false).update(Buffer.concat(Array<Buffer>(64).fill(key)));
    // The sum has the same remainder as the 16 bytes read as one large number, because 256 % 3 is
    // 1. A sum of 500 leaves 2 and selects SHA-512.
    const remainder = encrypted.subarray(0, 16).reduce((sum, byte) => sum + byte, 0) % 3;
    key = sha([256, 384, 512][remainder]!, encrypted);
    last = encrypted.at(-1)!;
  }
  return key.subarray(0, 32);
}

/** RC4, which `node:crypto` no longer offers. */
function rc4(key: Uint8Array, bytes: Uint8Array): Buffer {
  const state = Uint8Array.from({ length: 256 }, (_, index) => index);
  const swap = (a: number, b: number) => ([state[a], state[b]] = [state[b]!, state[a]!]);
  for (let i = 0, j = 0; i < 256; i++) {
    j = (j + state[i]! + key[i % key.length]!) & 255;
    swap(i, j);
  }
  // Works on a copy, so the caller's bytes stay as they are. The same call encrypts and decrypts.
  const encrypted = Buffer.from(bytes);
  for (let at = 0, i = 0, j = 0; at < encrypted.length; at++) {
    i = (i + 1) & 255;
    j = (j + state[i]!) & 255;
    swap(i, j);
    encrypted[at]! ^= state[(state[i]! + state[j]!) & 255]!;
  }
  return encrypted;
}
