/*
 * Checks that files encrypted through the callback methods of `Cipher` can be opened again by
 * `Cipher` and by openssl, and that failures give the expected message. `encryptFor` and `decrypt`
 * turn those methods into promises. The configured provider is shared by all tests: it starts with
 * Ivan's key alone and `installHolder` adds to it, so the order of the tests matters. Two tests
 * switch to folders of their own, and the last one stays there.
 */
import { readFileSync } from 'node:fs';
import { beforeAll, describe, expect, it } from 'vitest';
import { DataFormat, EncryptAlg, configureProvider, pki } from '../index';
import { parsePkcs8 } from '../keys/privateKey';
import { provider } from '../provider/provider';
import { openssl, testFile, testWorld, type TestWorld } from '../test/openssl';
import { aProviderFolder, done, installHolder } from '../test/providerFolder';
import { parseCertificate } from '../x509/certificate';

let world: TestWorld;
let path: string;

beforeAll(() => {
  world = testWorld();
  // Each line takes 11 bytes in UTF-8, so the file has 550 bytes. That is no multiple of 8 or 16,
  // which leaves the last cipher block incomplete.
  path = testFile('secret.txt', 'Тайна\n'.repeat(50));
  configureProvider(aProviderFolder());
  installHolder(world.ivan);
});

/**
 * Binds recipients and policy, and leaves algorithm, format and target to the returned function. A
 * refusal by the policy therefore appears only when that function is called, as a rejected
 * promise.
 */
function encryptFor(holders: readonly { certificate: Uint8Array }[], policy = 'kupCheckKeyEnc') {
  const cipher = new pki.Cipher();
  const recipients = new pki.CertificateCollection();
  for (const { certificate } of holders) recipients.push(pki.Certificate.import(certificate));
  cipher.kuPolicy = policy;
  cipher.recipientsCerts = recipients;
  return (algorithm: EncryptAlg, format: DataFormat, target: string) =>
    done((callback) => cipher.encryptAsync(path, target, callback, algorithm, format));
}

const decrypt = (from: string, policy = 'kupCheckKeyEnc'): Promise<string> => {
  const cipher = new pki.Cipher();
  cipher.kuPolicy = policy;
  const target = `${from}.out`;
  return done((callback) => cipher.decryptAsync(from, target, callback)).then(() =>
    readFileSync(target, 'utf8'),
  );
};

describe('a file', () => {
  it.each([
    [EncryptAlg.ZODE_28147, DataFormat.PEM],
    [EncryptAlg.ZODE_R3412_2015_M, DataFormat.DER],
    [EncryptAlg.ZODE_R3412_2015_K, DataFormat.PEM],
  ])('encrypted with algorithm %s is opened by every recipient', async (algorithm, format) => {
    const { ivan, anna512, rsa } = world;
    const target = `${path}.${algorithm}.enc`;
    // Only Ivan's key is installed, so `decrypt` proves his entry alone. The openssl loop below
    // proves the entries of all three.
    await encryptFor([anna512, ivan, rsa])(algorithm, format, target);
    const text = readFileSync(path, 'utf8');
    expect(await decrypt(target)).toBe(text);
    // Indexing the enum by its value gives the member's name, "PEM" or "DER", which openssl takes
    // as it is.
    const inform = ['-inform', DataFormat[format]];
    for (const { certificateFile, keyFile } of [ivan, anna512, rsa]) {
      const key = ['-recip', certificateFile, '-inkey', keyFile];
      expect(openssl(['cms', '-decrypt', '-binary', ...inform, '-in', target, ...key]).toString()).toBe(text);
    }
  });

  it('is neither encrypted for nobody nor opened without a key', async () => {
    const target = `${path}.other.enc`;
    await expect(encryptFor([])(EncryptAlg.ZODE_28147, DataFormat.DER, target)).rejects.toThrow('получатели');
    await encryptFor([world.anna512])(EncryptAlg.ZODE_28147, DataFormat.DER, target);
    // No installed certificate is named in the file, so `keysFor` falls back on Ivan's key as a
    // spare and passes the text of `whoCanOpen` along for when that fails too.
    await expect(decrypt(target)).rejects.toThrow('не для ваших сертификатов');
    // An unsupported algorithm must not be reported as damage, or else the sender would send the same file again.
    installHolder(world.rsa);
    for (const way of ['-aes-256-gcm', '-camellia256']) {
      const { certificateFile } = world.rsa;
      openssl(['cms', '-encrypt', '-in', path, way, '-outform', 'DER', '-out', target, certificateFile]);
      await expect(decrypt(target)).rejects.toThrow(/^Файл зашифрован способом/);
    }
  });

  /** Returns another certificate for Ivan's key, which is in no store. */
  function renewed(): { certificate: Uint8Array } {
    // The request is made with Ivan's existing key, so the new certificate has the same public key
    // as his installed one.
    const request = testFile('renewal.req', '');
    openssl(['req', '-new', '-key', world.ivan.keyFile, '-subj', '/CN=Ivan', '-out', request]);
    return { certificate: world.issuer.issueOn(readFileSync(request)) };
  }

  it('is opened with the key of a certificate that was renewed and removed since', async () => {
    const target = `${path}.renewed.enc`;
    await encryptFor([world.anna512, renewed()])(EncryptAlg.ZODE_28147, DataFormat.DER, target);
    expect(await decrypt(target)).toBe(readFileSync(path, 'utf8'));
  });

  it('is opened with a key whose certificate lies among those of others alone', async () => {
    const target = `${path}.elsewhere.enc`;
    await encryptFor([world.anna512])(EncryptAlg.ZODE_28147, DataFormat.DER, target);
    const before = provider().settings;
    configureProvider(aProviderFolder());
    const { containers, stores } = provider();
    // The certificate goes to AddressBook and not to MY, so `keysFor` must find it there and then
    // reach the container through the public key.
    containers.create('Анна', parsePkcs8(world.anna512.key), true);
    stores.add('AddressBook', {
      type: 'CERTIFICATE',
      object: parseCertificate(world.anna512.certificate),
    });
    expect(await decrypt(target)).toBe(readFileSync(path, 'utf8'));
    configureProvider(before);
  });

  it('encrypts only for certificates with the usage that the policy names', async () => {
    const signer = world.issuer.issue({
      subject: '/CN=Подписант',
      extensions: ['keyUsage = digitalSignature'],
    });
    const target = `${path}.usage.enc`;
    // The second policy is another name: `kupDisableKeyEnc` becomes `kupCheckKeyAgree`, which
    // demands keyAgreement. Ivan's certificate comes first and passes both times, so the error
    // names the signer.
    for (const [policy, usage] of [
      ['kupCheckKeyEnc', 'keyEncipherment'],
      ['kupDisableKeyEnc', 'keyAgreement'],
    ] as const) {
      const encrypting = encryptFor([world.ivan, signer], policy)(
        EncryptAlg.ZODE_28147,
        DataFormat.DER,
        target,
      );
      await expect(encrypting).rejects.toThrow(`«Подписант» нет назначения ключа ${usage}`);
    }
    // The policy does not prevent decryption with the only key.
    installHolder(signer);
    await encryptFor([signer], '')(EncryptAlg.ZODE_28147, DataFormat.DER, target);
    // `decrypt` keeps its default policy here, so `isFit` puts this key among the `others`, which
    // are still tried.
    expect(await decrypt(target)).toBe(readFileSync(path, 'utf8'));
  });

  it('is opened with the key that is left when that of another recipient was lost', async () => {
    const lost = aProviderFolder();
    configureProvider(lost);
    installHolder(world.anna512);
    // Keeps the folder with Anna's container but takes all other settings from a new
    // configuration, so the container is still found while opening its key fails.
    configureProvider({ ...aProviderFolder(), folder: lost.folder });
    // The first file names Ivan's installed certificate and the second one a renewed certificate,
    // so after his key is added they are opened by the named key and by a spare key respectively.
    const targets = await Promise.all(
      [world.ivan, renewed()].map(async (other, place) => {
        // Both files are made concurrently, so the index keeps their names apart.
        const target = `${path}.lost${place}.enc`;
        await encryptFor([world.anna512, other])(EncryptAlg.ZODE_28147, DataFormat.DER, target);
        await expect(decrypt(target)).rejects.toThrow('другим секретом');
        return target;
      }),
    );
    installHolder(world.ivan);
    for (const target of targets) expect(await decrypt(target)).toBe(readFileSync(path, 'utf8'));
  });
});
