/*
 * Runs `cms.SignedData` through signing, co-signing, saving, loading and verifying, with openssl
 * as an independent judge of the result. `beforeAll` fills the shared `world`, `ivan` and `anna`
 * once, and the tests rely on both holders being able to sign. `signFile` and `load` turn the
 * callback methods into awaited steps through `done`, so each test continues only after the
 * previous operation has ended. The later tests cover the digest cache, access to the content and
 * the setters.
 */
import { readFileSync } from 'node:fs';
import { beforeAll, describe, expect, it } from 'vitest';
import { DataFormat, cms, configureProvider, pki } from '../index';
import { openssl, testFile, testWorld, type TestWorld } from '../test/openssl';
import { aProviderFolder, done, installHolder, trustWorld } from '../test/providerFolder';

const { url, buffer, hash } = cms.SignedDataContentType;
let world: TestWorld;
let ivan: pki.Certificate;
let anna: pki.Certificate;

beforeAll(() => {
  world = testWorld();
  configureProvider(aProviderFolder());
  trustWorld(world);
  ivan = installHolder(world.ivan);
  anna = installHolder(world.anna512);
});

/**
 * Signs as `ivan` and returns the path of the signature, such as `a.txt.detached.sig`. The
 * policies must be set before `signAsync`, which reads them when it builds its message.
 */
async function signFile(path: string, detached: boolean, format = DataFormat.DER): Promise<string> {
  const data = new cms.SignedData();
  data.policies = detached ? ['detached'] : [];
  data.content = { type: url, data: path };
  await done((callback) => data.signAsync(ivan, callback));
  const target = `${path}.${detached ? 'detached' : 'attached'}.sig`;
  await done((callback) => data.saveAsync(target, format, callback));
  data.freeContent();
  return target;
}

/**
 * DER is passed even for PEM files, because `loadAsync` ignores its format argument.
 */
async function load(path: string): Promise<cms.SignedData> {
  const data = new cms.SignedData();
  await done((callback) => data.loadAsync(path, DataFormat.DER, callback));
  return data;
}

describe('signed data', () => {
  it.each([
    [false, DataFormat.DER],
    [false, DataFormat.PEM],
    [true, DataFormat.DER],
    [true, DataFormat.PEM],
  ])('signs, co-signs and verifies as openssl does (detached %s, format %s)', async (detached, format) => {
    // The name contains both parameters, so that no case overwrites the document or signature of
    // another.
    const path = testFile(`contract-${detached}-${format}.txt`, 'Договор №1\n'.repeat(10_000));
    const target = await signFile(path, detached, format);

    const more = await load(target);
    expect(more.isDetached()).toBe(detached);
    // A loaded detached signature brings no document, so the second signer needs it set again. An
    // attached one supplies its own.
    if (detached) more.content = { type: url, data: path };
    await done((callback) => more.signAsync(anna, callback));
    await done((callback) => more.saveAsync(target, format, callback));

    const inform = ['-inform', format === DataFormat.PEM ? 'PEM' : 'DER'];
    const content = detached ? ['-content', path] : [];
    // `-cades` makes openssl also check the signed reference to the signer's certificate, and
    // `-binary` keeps it from translating line endings, which matters for the byte comparison
    // below.
    const verify = ['cms', '-verify', '-binary', '-cades', ...inform, '-in', target, ...content];
    expect(openssl([...verify, '-CAfile', world.chainFile]).equals(readFileSync(path))).toBe(true);

    const loaded = await load(target);
    if (detached) {
      expect(loaded.isContentAvailable).toBe(false);
      loaded.content = { type: url, data: path };
    }
    expect(loaded.signers().length).toBe(2);
    // Signers keep the order of signing: index 0 is `ivan`, index 1 is `anna`.
    for (const [index, certificate] of [ivan, anna].entries()) {
      const signer = loaded.signers(index);
      expect(signer.certificate?.thumbprint).toBe(certificate.thumbprint);
      expect([signer.issuerName, signer.serialNumber]).toEqual([
        certificate.issuerName,
        certificate.serialNumber,
      ]);
      // Signers are checked one after another. For a detached file, a valid check caches the
      // digest under the file's state and the hash algorithm, so a later signer with the same
      // algorithm can reuse it.
      expect(await done<boolean>((callback) => loaded.verifyAsync(callback, signer))).toBe(true);
    }
  });

  it('notices a document that changes between the checks of two signers', async () => {
    const path = testFile('changing.txt', 'Сто рублей');
    const target = await signFile(path, true);
    const data = await load(target);
    const check = () => {
      data.content = { type: url, data: path };
      return done<boolean>((callback) => data.verifyAsync(callback, data.signers(0)));
    };
    // Array elements are awaited from left to right, so the second check finds the digest that the
    // first one cached.
    expect([await check(), await check()]).toEqual([true, true]);
    // In UTF-8 the text shrinks from 19 to 18 bytes. The new size changes the cache key, so the
    // old digest is not found and the document is read again.
    testFile('changing.txt', 'Два рубля.');
    expect(await check()).toBe(false);
    expect(data.signers(0).lastCheck).toEqual({ state: 'broken', reason: 'contentChanged' });
  });

  it('gives the content back, unless it was read before or is not inside', async () => {
    const path = testFile('report.txt', 'Отчёт');
    const target = await signFile(path, false);
    await done((callback) => void load(target).then((data) => data.writeContent(`${path}.out`, callback)));
    expect(readFileSync(`${path}.out`, 'utf8')).toBe('Отчёт');

    // Reading `content` has a side effect: the getter stores the bytes in `record`, after which
    // `writeContent` refuses with the same message as for a detached signature.
    const read = await load(target);
    expect(read.content).toEqual({ type: buffer, data: Buffer.from('Отчёт') });
    await expect(done((callback) => read.writeContent(`${path}.2`, callback))).rejects.toThrow(
      'Content is detached',
    );
    const detached = await load(await signFile(path, true));
    await expect(done((callback) => detached.writeContent(`${path}.3`, callback))).rejects.toThrow(
      'Content is detached',
    );
  });

  it('signs bytes at once, to try a key', () => {
    const data = new cms.SignedData();
    data.content = { type: buffer, data: Buffer.from('test') };
    // Without `signParams` there are no time stamps to fetch, so `sign` can finish in the calling
    // thread.
    data.sign(ivan);
    expect(data.signers().length).toBe(1);
    // This certificate is only imported, not installed with a key as the two holders are.
    const stranger = new pki.Certificate();
    stranger.import(world.revoked.certificate);
    expect(() => data.sign(stranger)).toThrow('Нет закрытого ключа');
  });

  it('knows its policies by name and keeps the content when a digest is missing', () => {
    const data = new cms.SignedData();
    // Names match in either case and combine as flags, 512 | 4 = 516. The getter lists them in the
    // order of its table, not in the order given.
    data.policies = ['noAttributes', 'Detached'];
    expect(data.policies).toEqual(['detached', 'noAttributes']);
    // An unknown name is ignored, and assignment replaces the earlier flags instead of adding to
    // them.
    data.policies = ['noSignerCertificateVerify'];
    expect(data.policies).toEqual([]);
    const content = { type: buffer, data: Buffer.from('x') } as const;
    data.content = content;
    // The setter converts the value before it assigns anything, so an exception leaves the earlier
    // content in place.
    expect(() => {
      data.content = { type: hash, data: { value: '', alg_id: '1.2.643.7.1.1.2.2' } };
    }).toThrow("hash value is not specified for 'hash' content type");
    expect(data.content).toEqual(content);
  });
});
