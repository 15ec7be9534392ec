/*
 * Tests how signature files and certificates from outside the store are read and judged, using
 * real files in a temporary folder and certificates from a generated test world. The world is
 * built and trusted once before the tests, and they share both it and the folder. The file tests
 * come first: encoding, then finding and matching the document of a detached signature. The rest
 * turn certificates into records and compare verdicts, including one where the OCSP server never
 * answers.
 */
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, describe, expect, it } from 'vitest';
import { pki } from '../../../platform/crypto';
import { openssl, testWorld, type TestWorld } from '../../../platform/crypto/test/openssl';
import { trustWorld } from '../../../platform/crypto/test/providerFolder';
import { getOriginalDetachedFile, isSignatureOfOther } from './detachedContent';
import { getFileEncoding } from './getFileEncoding';
import { convertCertificateToPkiItem, convertX509ToCertificates, verdictOn } from './pkiItems';

let world: TestWorld;
const folder = mkdtempSync(join(tmpdir(), 'items.'));
const base64 = (der: Uint8Array) => Buffer.from(der).toString('base64');
const aFile = (name: string, content: string | Uint8Array) => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};

// `world` is still undefined while the `describe` callbacks run, so it may be read only inside
// tests.
beforeAll(() => {
  world = testWorld();
  trustWorld(world);
});

it('tells Base64 files from DER files by their first two bytes', async () => {
  // An empty file and a lone "M" are too short to match two bytes, and a byte order mark puts EF
  // BB before the hyphens, so all three count as DER.
  const files = {
    '-----BEGIN': 'PEM',
    MIIB: 'PEM',
    '0\x82': 'DER',
    '': 'DER',
    M: 'DER',
    '\ufeff-----': 'DER',
  };
  for (const [content, encoding] of Object.entries(files)) {
    expect(await getFileEncoding(aFile('encoded', content)), content).toBe(encoding);
  }
  const missing = getFileEncoding(join(folder, 'нет.sig'));
  await expect(missing).rejects.toMatchObject({
    title: 'Не удалось открыть файл нет.sig',
    text: expect.stringMatching(/^getFileEncoding: ENOENT/) as string,
  });
});

it('finds the document beside its detached signature, and nothing else', async () => {
  const document = aFile('договор.pdf', 'текст');
  expect(await getOriginalDetachedFile(`${document}.sig`)).toBe(document);
  // No `другой.pdf` has been written, so a signature path without its document gives undefined,
  // not an error.
  expect(await getOriginalDetachedFile(join(folder, 'другой.pdf.sig'))).toBeUndefined();
  expect(await getOriginalDetachedFile(folder)).toBeUndefined();
});

it('knows whose document a detached signature names, also when it lacks the certificate to check it with', async () => {
  const [document, other] = [aFile('акт.pdf', 'текст'), aFile('другой акт.pdf', 'другой текст')];
  const { certificateFile, keyFile } = world.rsa;
  // `-nocerts` leaves the signer's certificate out of the signature, so the match has to work
  // without it.
  const signer = ['-signer', certificateFile, '-inkey', keyFile, '-nocerts'];
  const bytes = openssl(['cms', '-sign', '-binary', '-outform', 'DER', '-in', document, ...signer]);
  const signature = aFile('акт.pdf.sig', bytes);
  expect(await isSignatureOfOther(signature, document)).toBe(false);
  expect(await isSignatureOfOther(signature, other)).toBe(true);
});

describe('certificates from outside the store', () => {
  it('become records that keep their own text', async () => {
    const texts = [world.root, world.issuer, world.ivan].map(({ certificate }) => base64(certificate));
    const items = (await convertX509ToCertificates(texts))!;
    // The categories follow the order of `texts`: root, issuer, then end certificate. `status`
    // stays undefined because no chain was checked.
    expect(items.map(({ category, x509, status }) => ({ category, x509, status }))).toEqual(
      ['ROOT', 'CA', 'AddressBook'].map((category, i) => ({ category, x509: texts[i], status: undefined })),
    );
    const { thumbprint } = pki.Certificate.import(world.root.certificate);
    expect(items[0]).toMatchObject({ id: `CRYPTOPRO_ROOT_${thumbprint}`, key: '', hash: thumbprint });

    expect(await convertX509ToCertificates([])).toBeUndefined();
    // One unreadable text rejects the whole call, even though the first is valid.
    await expect(convertX509ToCertificates([texts[0]!, 'нет'])).rejects.toMatchObject({
      title: 'Не удалось конвертировать сертификат ',
      text: expect.stringMatching(/^x509toObject: ./) as string,
    });
  });

  it('are shown as valid only after a test of their chain', async () => {
    const status = async (der: Uint8Array) =>
      (await convertCertificateToPkiItem(pki.Certificate.import(der), true)).status;
    expect(await status(world.ivan.certificate)).toBe(true);
    expect(await status(world.revoked.certificate)).toBe(false);
  });

  it('are to be checked again when their authority is late, though all that is known speaks for them', async () => {
    // Accepts connections but never responds. Port 0 lets the system pick a free one, which is
    // known only after "listening".
    const silent = createServer(() => {}).listen(0, '127.0.0.1');
    await once(silent, 'listening');
    const { port } = silent.address() as AddressInfo;
    const extensions = [`authorityInfoAccess = OCSP;URI:http://127.0.0.1:${port}`];
    const late = world.issuer.issue({ subject: '/CN=Поздний', extensions });
    const found = await verdictOn(pki.Certificate.import(late.certificate));
    // `close` alone would wait for connections that are still open. Both calls precede the
    // assertion, so a failure leaves no server running.
    silent.closeAllConnections();
    silent.close();
    expect(found).toEqual({ status: true, isUnanswered: true });
  });
});
