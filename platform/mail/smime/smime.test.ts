/*
 * Tests S/MIME letters with openssl as the independent second side: what `signMessage` and
 * `encryptMessage` make must open in openssl, and what openssl makes must open in `parseMessage`.
 * Further cases damage, nest or surround protected letters and fix what may then be shown as
 * signed or as text. The tests share one folder and one provider, and their order counts: one in
 * the middle switches to a provider folder without keys, and those after it only verify.
 */
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { cms, configureProvider } from '../../crypto';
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

// The real function still runs, but single calls can be made to fail, as the test with a full disk
// does.
vi.mock('../connection/writeNewFile', { spy: true });

const folder = mkdtempSync(join(tmpdir(), 'smime-'));
const pem = ({ certificateFile }: Holder): string => readFileSync(certificateFile, 'latin1');

let world: TestWorld;
beforeAll(() => {
  world = testWorld();
  configureProvider(aProviderFolder());
  for (const holder of [world.ivan, world.anna512]) installHolder(holder);
});

/**
 * There is no blank line at the end, so what follows continues the same header with its own
 * Content-* fields.
 */
const OUTER = 'From: Анна <anna@x.ru>\r\nSubject: x\r\nMessage-ID: <1@x>\r\nMIME-Version: 1.0\r\n';
const PART = '--b\r\nContent-Type: text/plain; charset=utf-8\r\n\r\nДоговор\r\n.\r\n';
const FILE =
  '--b\r\nContent-Type: application/pdf; name=a.pdf\r\nContent-Transfer-Encoding: base64\r\n\r\nUERG\r\n';
const CONTENT = `Content-Type: multipart/mixed; boundary=b\r\n\r\n${PART}${FILE}--b--\r\n`;
const letter: LetterSource = { content: Buffer.from(OUTER + CONTENT) };
/** Too large for memory, so all steps use files. */
const large: LetterSource = {
  content: Buffer.from(
    `${OUTER}Content-Type: text/html\r\n\r\n<p>Договор</p><!--${'x'.repeat(70)}\r\n`.padEnd(
      2_000_000,
      `${'y'.repeat(70)}\r\n`,
    ),
  ),
};
/** A letter with thousands of recipients, named before the Content-Type field. */
const toMany: LetterSource = {
  content: Buffer.from(
    `To: ${'Мария Ёлкина <maria@organization.example.ru>,\r\n '.repeat(20_000)}anna@x.ru\r\n${OUTER}${CONTENT}`,
  ),
};

/**
 * Gives a copy, also for a letter in memory, so a test can change the bytes without touching the
 * signed letter.
 */
const bytesOf = (source: LetterSource): Buffer =>
  'file' in source ? readFileSync(source.file) : Buffer.from(source.content);
const fileOf = (source: LetterSource): string => testFile('letter.eml', bytesOf(source));
const verify = (file: string) => tryOpenssl(['cms', '-verify', '-in', file, '-CAfile', world.chainFile]);
const opensslKey = ({ certificateFile, keyFile }: Holder) => ['-recip', certificateFile, '-inkey', keyFile];

describe.each([
  ['a small letter', letter],
  ['a large letter', large],
  ['a letter to many', toMany],
])('%s', (_, source) => {
  // Only names stand here, since `beforeAll` fills `world` after the tables have been built.
  it.each(['ivan', 'anna512'] as const)('that %s signs and encrypts opens with openssl', async (name) => {
    const signed = await signMessage(source, pem(world[name]), folder);
    expect(verify(fileOf(signed))).toMatchObject({ ok: true });
    const changed = bytesOf(signed);
    // `Д` and `д` both take two bytes in UTF-8, so going back 2 from `оговор` hits the capital and
    // replaces it without moving any other byte. The structure stays whole, and only the signature
    // can reveal the change.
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
    // The large letter has only HTML, so this also covers plain text made from HTML.
    expect(read.PlainTextRendering).toMatch(/^Договор/);
    // Line breaks in the two PEM texts may differ, so they are compared without white space.
    expect(signerCertificate?.replace(/\s/g, '')).toBe(pem(world[name]).replace(/\s/g, ''));
  });
});

/**
 * Without `-nodetach`, openssl makes a `multipart/signed` with the signature beside the content;
 * with it, one part that contains both. The output has a MIME header of its own unless `-outform
 * DER` is given.
 */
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

// The letters are made inside functions because openssl needs `world`, which is still empty when
// the table is built.
it.each<[string, () => Buffer, object]>([
  ['in both parts', () => sign([]), { isSigned: true, verifyResult: true }],
  ['in one part', () => sign(['-nodetach']), { isSigned: true, verifyResult: true }],
  ['and encrypted', () => encrypt(sign([])), { isSigned: true, verifyResult: true, decryptResult: true }],
  ['twice', () => sign(['-nodetach'], sign([]).toString()), { isSigned: true, verifyResult: true }],
])('opens a letter that openssl has signed %s', async (_, make, expected) => {
  const message = await parseMessage({ content: Buffer.concat([Buffer.from(OUTER), make()]) }, folder);
  expect(message).toMatchObject({ ...expected, header: { subject: 'x' }, PlainTextRendering: /^Договор/ });
});

it('does not call a letter changed that cannot be read for want of room, a thread or a file', async () => {
  const signed = await signMessage(large, pem(world.ivan), folder);
  const verify = vi.spyOn(cms.SignedData.prototype, 'verifyAsync');
  // Only a single call fails, and the next reaches the real method. So `verifyResult: true` after
  // the stopped thread shows that the check was made again, while a missing file must reject and
  // not pass for a wrong signature.
  const failing = (reason: string) => verify.mockImplementationOnce((done) => done(reason, false));
  failing('The thread has stopped');
  expect(await parseMessage(signed, folder)).toMatchObject({ verifyResult: true });
  failing(`ENOENT: no such file or directory, open '${folder}/1'`);
  await expect(parseMessage(signed, folder)).rejects.toThrow('ENOENT');
  vi.mocked(writeNewFile).mockRejectedValueOnce(new Error('ENOSPC: no space left on device, write'));
  await expect(parseMessage(signed, folder)).rejects.toThrow('ENOSPC');
  const head = 'Subject: x\r\nContent-Type: application/pdf\r\n\r\n';
  const withFile = { content: Buffer.from(head.padEnd(2_000_000, 'a\r\n')) };
  vi.mocked(writeNewFile).mockRejectedValueOnce(new Error('EMFILE: too many open files, open'));
  await expect(parseMessage(withFile, folder)).rejects.toThrow('EMFILE');
  expect(await parseMessage(signed, folder)).toMatchObject({ verifyResult: true });
});

const UNPROTECTED = 'Вне защищённого письма.txt';

it('shows of an encrypted letter nothing but what was inside, and without a key its envelope', async () => {
  const envelope = encrypt('Content-Type: text/html\r\n\r\n<p>Тайна</p>').toString();
  const opened = await parseMessage({ content: Buffer.from(OUTER + envelope) }, folder);
  expect(opened).toMatchObject({ HtmlRendering: '<p>Тайна</p>', attachments: [], decryptResult: true });

  // If the HTML around an encrypted part were shown with it, the image URL would send the decrypted text away.
  const around = `--b\r\nContent-Type: text/html\r\n\r\n<img src="http://x.ru/\r\n--b\r\n${envelope}\r\n--b--`;
  const trap = `${OUTER}Content-Type: multipart/mixed; boundary=b\r\n\r\n${around}`;
  const trapped = await parseMessage({ content: Buffer.from(trap) }, folder);
  expect(trapped).toMatchObject({ HtmlRendering: '<p>Тайна</p>', attachments: [], decryptResult: true });

  // Text written by a person who forwards a letter that they cannot decrypt.
  const words = 'Content-Type: text/html; charset=utf-8\r\n\r\n<p>Не платить!</p><p>Это мошенники</p>';
  const forwarded = Buffer.from(OUTER + amongParts(words, envelope));
  // A missing attachment gives the text `undefined`, and one without `content` gives `false`, so
  // the comparison fails with a readable difference instead of throwing.
  const wordsIn = async () => {
    const { attachments, decryptResult } = await parseMessage({ content: forwarded }, folder);
    const beside = attachments.find(({ filename }) => filename === UNPROTECTED);
    return [decryptResult, String(beside && 'content' in beside && beside.content).split(/\n+/)];
  };
  const written = ['Не платить!', 'Это мошенники', ''];
  expect(await wordsIn()).toEqual([true, written]);

  // No holder is installed in this new provider folder, so the letter that opened a moment ago no
  // longer does. The folder stays in force for the tests below: one that calls `signMessage` or
  // decrypts must install a holder first.
  configureProvider(aProviderFolder());
  expect(await wordsIn()).toEqual([false, written]);
  const closed = await parseMessage({ content: Buffer.from(OUTER + envelope) }, folder);
  const found = { isEncrypted: true, decryptResult: false, HtmlRendering: '' };
  expect(closed).toMatchObject({ ...found, attachments: [{ filename: 'smime.p7m' }] });
});

/** Attaches a file as mail programs do. */
const attach = (name: string, der: Buffer) =>
  `Content-Type: application/pkcs7-mime; name="${name}"\r\nContent-Transfer-Encoding: base64\r\n\r\n${der.toString('base64')}\r\n`;
const LINE = 'Content-Type: text/plain; charset=utf-8\r\n\r\nПисьмо от внешнего отправителя\r\n';
/**
 * The boundary is fixed at `m`, so a nested call must have its inner boundary renamed, or the
 * outer letter would be split at the inner lines.
 */
const amongParts = (...parts: readonly string[]) =>
  `Content-Type: multipart/mixed; boundary=m\r\n\r\n${parts.map((part) => `--m\r\n${part}\r\n`).join('')}--m--\r\n`;
/**
 * `-binary` keeps openssl from converting the content, and DER gives the bare structure that
 * `attach` encodes.
 */
const signedAs = (name: string, content: string) =>
  attach(name, sign(['-nodetach', '-binary', '-outform', 'DER'], content));

// A part named like a document stays an attachment, and the letter counts as unsigned. A protected
// letter among added lines is opened, and the lines move to the `UNPROTECTED` file. In the last
// case the signature covers the line too, so the line is the text and the inner letter stays a
// file.
it.each<[string, () => string, { text: string; files: string[]; isSigned: boolean }]>([
  [
    'a signed document alone',
    () => signedAs('a.pdf.p7m', '%PDF-1.4 x'),
    { text: '', files: ['a.pdf.p7m'], isSigned: false },
  ],
  [
    'a signed document with a line of its sender',
    () => amongParts(LINE, signedAs('a.eml.p7m', `From: a@x.ru\r\n${CONTENT}`)),
    { text: 'Письмо от внешнего отправителя', files: ['a.eml.p7m'], isSigned: false },
  ],
  [
    'a letter under a name of its own',
    () => signedAs('signed.p7m', CONTENT),
    { text: 'Договор', files: ['a.pdf'], isSigned: true },
  ],
  [
    'a letter to which a gateway has added a line',
    () => amongParts(LINE, signedAs('smime.p7m', CONTENT)),
    { text: 'Договор', files: ['a.pdf', UNPROTECTED], isSigned: true },
  ],
  [
    'a letter with its signature beside it, and a line of a list',
    () => amongParts(sign([]).toString(), LINE),
    { text: 'Договор', files: ['a.pdf', UNPROTECTED], isSigned: true },
  ],
  [
    'the same behind a gateway that has added one more',
    () => amongParts(LINE, amongParts(sign([]).toString(), LINE).replaceAll(/(boundary=|--)m/g, '$1list')),
    { text: 'Договор', files: ['a.pdf', UNPROTECTED], isSigned: true },
  ],
  [
    'a signed letter whose sender attaches another one',
    () => sign([], amongParts(LINE, signedAs('smime.p7m', CONTENT))).toString(),
    { text: 'Письмо от внешнего отправителя', files: ['smime.p7m'], isSigned: true },
  ],
])('tells what is the letter: %s', async (_, make, { text, files, isSigned }) => {
  const message = await parseMessage({ content: Buffer.from(OUTER + make()) }, folder);
  expect(message.attachments.map(({ filename }) => filename)).toEqual(files);
  expect(message.PlainTextRendering.split('\n')[0]).toBe(text);
  expect(message).toMatchObject({ isSigned, verifyResult: isSigned });
});

it('calls a letter with a broken signature signed, never right', async () => {
  // The base64 of the signature begins with `MII`, so this keeps the header of the signature part
  // and drops its data.
  const cut = sign([]).toString().split('MII')[0]!;
  // The second form loses more: everything from the first boundary line that follows a blank line.
  for (const content of [cut, cut.replace(/\r?\n\r?\n------[^]*$/, '')]) {
    const message = await parseMessage({ content: Buffer.from(OUTER + content) }, folder);
    expect(message).toMatchObject({ isSigned: true, verifyResult: false });
  }
});

it('takes no signature for right that was made for another text', async () => {
  // This signature brings its own content and is right for that. It must still fail here, because
  // the text shown beside it is another.
  const other = sign(['-nodetach', '-outform', 'DER'], 'Content-Type: text/plain\r\n\r\nДа').toString(
    'base64',
  );
  // The pattern stops at the `-` of the closing boundary but takes the line end before it, which
  // the replacement puts back.
  const content = sign([])
    .toString()
    .replace(/MII[A-Za-z0-9+/=\s]*/, `${other}\r\n`);
  const message = await parseMessage({ content: Buffer.from(OUTER + content) }, folder);
  expect(message).toMatchObject({ isSigned: true, verifyResult: false, PlainTextRendering: /^Договор/ });
});

it('leaves nothing out of a signed text that was no letter', async () => {
  // Both lines contain a colon and are followed by a blank line, so they resemble a header, which
  // would be left out of the text.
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
  // Each round wraps the result of the last, which gives six signatures around the content. Not
  // all of them are opened: what remains appears as a single file.
  for (let layer = 0; layer < 6; layer++) content = sign(['-nodetach', '-binary'], content).toString();
  const message = await parseMessage({ content: Buffer.from(OUTER + content) }, folder);
  expect(message.attachments).toMatchObject([{ filename: 'smime.p7m' }]);
});
