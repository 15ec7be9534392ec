/** RC2 (RFC 2268), with which Windows and OpenSSL encrypted the certificates in PKCS#12 files for many years. */

// RFC 2268, 2: a permutation of the numbers 0 to 255, made from the digits of pi.
const PI = Buffer.from(
  'd978f9c419ddb5ed28e9fd794aa0d89dc67e37832b76538e624c6488448bfba2' +
    '179a59f587b34f1361456d8d09817d32bd8f40eb86b77b0bf09521225c6b4e82' +
    '54d66593ce60b21c7356c014a78cf1dc1275ca1f3bbee4d1423dd430a33cb626' +
    '6fbf0eda4669075727f21d9bbc944303f811c7f690ef3ee706c3d52fc8661ed7' +
    '08e8eade8052eef784aa72ac354d6a2a961ad2715a1549744b9fd05e0418a4ec' +
    'c2e0416e0f51cbcc2491af50a1f47039997c3a8523b8b47afc02365b25559731' +
    '2d5dfa98e38a92ae05df2910676cbac9d300e6cfe19ea82c6316013f58e289a9' +
    '0d38341bab33ffb0bb480c5fb9b1cd2ec5f3db47e5a59c770aa62068fe7fc1ad',
  'hex',
);

/** RFC 2268, 2: expands the key to 64 words. Only `effectiveBits` bits of the key count. */
function expandKey(key: Uint8Array, effectiveBits: number): Uint16Array {
  const bytes = new Uint8Array(128);
  bytes.set(key);
  for (let i = key.length; i < 128; i++) bytes[i] = PI[(bytes[i - 1]! + bytes[i - key.length]!) & 0xff]!;
  const length = Math.ceil(effectiveBits / 8);
  bytes[128 - length] = PI[bytes[128 - length]! & (0xff >> (8 * length - effectiveBits))]!;
  for (let i = 127 - length; i >= 0; i--) bytes[i] = PI[bytes[i + 1]! ^ bytes[i + length]!]!;
  return new Uint16Array(64).map((_, i) => bytes[2 * i]! | (bytes[2 * i + 1]! << 8));
}

const ROTATIONS = [1, 2, 3, 5] as const;

function decryptBlock(words: Uint16Array, key: Uint16Array): void {
  for (let round = 15; round >= 0; round--) {
    for (let i = 3; i >= 0; i--) {
      const [before, two, three] = [words[(i + 3) & 3]!, words[(i + 2) & 3]!, words[(i + 1) & 3]!];
      const word = words[i]!;
      const turned = (word >>> ROTATIONS[i]!) | (word << (16 - ROTATIONS[i]!));
      words[i] = turned - key[4 * round + i]! - (before & two) - (~before & three);
    }
    if (round === 11 || round === 5) {
      for (let i = 3; i >= 0; i--) words[i] = words[i]! - key[words[(i + 3) & 3]! & 63]!;
    }
  }
}

/** Decrypts whole blocks of 8 bytes in CBC mode. Does not remove the padding. */
export function decryptRc2(options: {
  readonly key: Uint8Array;
  readonly effectiveBits: number;
  readonly iv: Uint8Array;
  readonly data: Uint8Array;
}): Uint8Array {
  const { iv, data } = options;
  const key = expandKey(options.key, options.effectiveBits);
  const plain = new Uint8Array(data.length & ~7);
  const words = new Uint16Array(4);
  for (let at = 0; at < plain.length; at += 8) {
    for (let i = 0; i < 4; i++) words[i] = data[at + 2 * i]! | (data[at + 2 * i + 1]! << 8);
    decryptBlock(words, key);
    for (let i = 0; i < 8; i++) {
      const before = at === 0 ? iv[i]! : data[at - 8 + i]!;
      plain[at + i] = ((words[i >> 1]! >> (8 * (i & 1))) & 0xff) ^ before;
    }
  }
  return plain;
}
