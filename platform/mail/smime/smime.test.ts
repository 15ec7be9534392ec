import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { configureProvider } from '../../crypto';
import {
  openssl,
  testFile,
  testWorld,
  tryOpenssl,
  type Holder,
  type TestWorld,
} from '../../crypto/test/openssl';
import { aProviderFolder, installHolder } from '../../crypto/test/providerFolder';
import { writeNewFile } from '../connection/writeNewFile';
import type { LetterSource } from '../mime/LetterSource';
import { parseMessage } from '../parseMessage';
import { encryptMessage, signMessage } from './protectMessage';

vi.mock('../connection/writeNewFile', { spy: true });

const folder = mkdtempSync(join(tmpdir(), 'smime-'));
const pem = ({ certificateFile }: Holder): string => readFileSync(certificateFile, 'latin1');

let world: TestWorld;
beforeAll(() => {
  world = testWorld();
  configureProvider(aProviderFolder());
  for (const holder of [world.ivan, world.anna512]) installHolder(holder);
});

const OUTER = 'From: Анна <anna@x.ru>\r\nSubject: x\r\nMessage-ID: <1@x>\r\nMIME-Version: 1.0\r\n';
const PART = '--b\r\nContent-Type: text/plain; charset=utf-8\r\n\r\nДоговор\r\n.\r\n';
const FILE =
  '--b\r\nContent-Type: application/pdf; name=a.pdf\r\nContent-Transfer-Encoding: base64\r\n\r\nUERG\r\n';
const CONTENT = `Content-Type: multipart/mixed; boundary=b\r\n\r\n${PART}${FILE}--b--\r\n`;
const letter: LetterSource = { content: Buffer.from(OUTER + CONTENT) };
/** More than fits into the memory: everything then goes through files. */
const large: LetterSource = {
  content: Buffer.from(
    `${OUTER}Content-Type: text/html\r\n\r\n<p>Договор</p><!--${'x'.repeat(70)}\r\n`.padEnd(
      2_000_000,
      `${'y'.repeat(70)}\r\n`,
    ),
  ),
};

const bytesOf = (source: LetterSource): Buffer =>
  'file' in source ? readFileSync(source.file) : Buffer.from(source.content);
const fileOf = (source: LetterSource): string => testFile('letter.eml', bytesOf(source));
const verify = (file: string) => tryOpenssl(['cms', '-verify', '-in', file, '-CAfile', world.chainFile]);
const opensslKey = ({ certificateFile, keyFile }: Holder) => ['-recip', certificateFile, '-inkey', keyFile];

describe.each([
  ['a small letter', letter],
  ['a large letter', large],
])('%s', (_, source) => {
  it.each(['ivan', 'anna512'] as const)('that %s signs and encrypts opens with openssl', async (name) => {
    const signed = await signMessage(source, pem(world[name]), folder);
    expect(verify(fileOf(signed))).toMatchObject({ ok: true });
    const changed = bytesOf(signed);
    changed.write('д', changed.indexOf('оговор') - 2);
    expect(verify(fileOf({ content: changed })).ok).toBe(false);
    const wrong = { isSigned: true, verifyResult: false };
    expect(await parseMessage({ content: changed }, folder)).toMatchObject(wrong);

    const encrypted = await encryptMessage(signed, [pem(world.ivan)], 'kupCheckKeyEnc', folder);
    const opened = openssl(['cms', '-decrypt', '-in', fileOf(encrypted), ...opensslKey(world.ivan)]);
    expect(verify(testFile('opened.eml', opened))).toMatchObject({ ok: true });
    const { signerCertificate, ...read } = await parseMessage(encrypted, folder);
    expect(read).toMatchObject({
      header: { subject: 'x', messageID: '1@x' },
      isSigned: true,
      verifyResult: true,
      isEncrypted: true,
      decryptResult: true,
      signingTime: expect.any(Date),
    });
    expect(read.PlainTextRendering).toMatch(/^Договор/);
    expect(signerCertificate?.replace(/\s/g, '')).toBe(pem(world[name]).replace(/\s/g, ''));
  });
});

const sign = (more: readonly string[], content = CONTENT): Buffer => {
  const { certificateFile, keyFile } = world.ivan;
  const keys = ['-signer', certificateFile, '-inkey', keyFile];
  return openssl(['cms', '-sign', ...keys, ...more, '-in', testFile('content.txt', content)]);
};
const encrypt = (content: Uint8Array | string): Buffer =>
  openssl([
    'cms',
    '-encrypt',
    '-gost89',
    '-in',
    testFile('content.txt', content),
    world.ivan.certificateFile,
  ]);

it.each<[string, () => Buffer, object]>([
  ['in both parts', () => sign([]), { isSigned: true, verifyResult: true }],
  ['in one part', () => sign(['-nodetach']), { isSigned: true, verifyResult: true }],
  ['and encrypted', () => encrypt(sign([])), { isSigned: true, verifyResult: true, decryptResult: true }],
  ['twice', () => sign(['-nodetach'], sign([]).toString()), { isSigned: true, verifyResult: true }],
])('opens a letter that openssl has signed %s', async (_, make, expected) => {
  const message = await parseMessage({ content: Buffer.concat([Buffer.from(OUTER), make()]) }, folder);
  expect(message).toMatchObject({ ...expected, header: { subject: 'x' }, PlainTextRendering: /^Договор/ });
});

it('does not call a letter changed that cannot be read for want of room', async () => {
  const signed = await signMessage(large, pem(world.ivan), folder);
  vi.mocked(writeNewFile).mockRejectedValueOnce(new Error('ENOSPC: no space left on device, write'));
  await expect(parseMessage(signed, folder)).rejects.toThrow('ENOSPC');
  expect(await parseMessage(signed, folder)).toMatchObject({ verifyResult: true });
});

it('shows of an encrypted letter nothing but what was inside, and without a key its envelope', async () => {
  const envelope = encrypt('Content-Type: text/html\r\n\r\n<p>Тайна</p>').toString();
  const opened = await parseMessage({ content: Buffer.from(OUTER + envelope) }, folder);
  expect(opened).toMatchObject({ HtmlRendering: '<p>Тайна</p>', attachments: [], decryptResult: true });

  // Plain text around a part that was encrypted could send its content away.
  const around = `--b\r\nContent-Type: text/html\r\n\r\n<img src="http://x.ru/\r\n--b\r\n${envelope}\r\n--b--`;
  const trap = `${OUTER}Content-Type: multipart/mixed; boundary=b\r\n\r\n${around}`;
  const trapped = await parseMessage({ content: Buffer.from(trap) }, folder);
  expect(trapped.HtmlRendering).not.toContain('Тайна');
  expect(trapped).toMatchObject({ isEncrypted: false, attachments: [{ filename: 'smime.p7m' }] });

  configureProvider(aProviderFolder());
  const closed = await parseMessage({ content: Buffer.from(OUTER + envelope) }, folder);
  const found = { isEncrypted: true, decryptResult: false, HtmlRendering: '' };
  expect(closed).toMatchObject({ ...found, attachments: [{ filename: 'smime.p7m' }] });
});

it('calls a letter with a broken signature signed, never right', async () => {
  const cut = sign([]).toString().split('MII')[0]!;
  for (const content of [cut, cut.replace(/\r?\n\r?\n------[^]*$/, '')]) {
    const message = await parseMessage({ content: Buffer.from(OUTER + content) }, folder);
    expect(message).toMatchObject({ isSigned: true, verifyResult: false });
  }
});

it('takes no signature for right that was made for another text', async () => {
  const other = sign(['-nodetach', '-outform', 'DER'], 'Content-Type: text/plain\r\n\r\nДа').toString(
    'base64',
  );
  const content = sign([])
    .toString()
    .replace(/MII[A-Za-z0-9+/=\s]*/, `${other}\r\n`);
  const message = await parseMessage({ content: Buffer.from(OUTER + content) }, folder);
  expect(message).toMatchObject({ isSigned: true, verifyResult: false, PlainTextRendering: /^Договор/ });
});

it('leaves nothing out of a signed text that was no letter', async () => {
  for (const refusal of ['Я не согласен с этим:', 'PS: no.']) {
    const text = `${refusal}\r\n\r\nЦена 900\r\n`;
    for (const form of [[], ['-nodetach']]) {
      const message = await parseMessage(
        { content: Buffer.concat([Buffer.from(OUTER), sign(form, text)]) },
        folder,
      );
      expect(message).toMatchObject({ verifyResult: true, PlainTextRendering: `${refusal}\n\nЦена 900\n` });
    }
  }
});

it('stops opening layers that go on for ever', async () => {
  let content = CONTENT;
  for (let layer = 0; layer < 6; layer++) content = sign(['-nodetach', '-binary'], content).toString();
  const message = await parseMessage({ content: Buffer.from(OUTER + content) }, folder);
  expect(message.attachments).toMatchObject([{ filename: 'smime.p7m' }]);
});
