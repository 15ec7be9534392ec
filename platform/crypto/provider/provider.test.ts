/*
 * Exercises the provider on a real disk: key containers, certificate stores, the notice that other
 * processes get of changes, and the opening of the folder itself. Several `Provider` objects on
 * one folder stand for several processes, so what one writes the other has to find there. Keys and
 * certificates come from one `testWorld()`, while the tests take their settings from
 * `aProviderFolder()`. Tests that call `configureProvider` set a provider for the whole module and
 * clear it at their end with `undefined`.
 */
import fs, {
  mkdirSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { parsePkcs8 } from '../keys/privateKey';
import { testWorld, type TestWorld } from '../test/openssl';
import { aProviderFolder } from '../test/providerFolder';
import { parseCertificate } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import { createFile } from './files';
import { Provider, configureProvider, isProviderReady } from './provider';
import { providerChangedAt, watchProvider } from './watchProvider';

let world: TestWorld;
beforeAll(() => {
  world = testWorld();
});

/**
 * `as const` keeps `type` a literal. As a plain string it would no longer tell the stores which
 * kind of object comes with it.
 */
const certificate = (der: Uint8Array) => ({ type: 'CERTIFICATE', object: parseCertificate(der) }) as const;

describe('key containers', () => {
  it('answer to their plain, unique and full name, whatever stands in it', () => {
    const { containers } = new Provider(aProviderFolder());
    // Taken literally as file names, these would climb out of the folder, act as a separator on
    // Windows, name nothing, or name a Windows device.
    const names = ['Ключ Иванова', '../../etc/passwd', 'a\\b', '', 'con'];
    for (const name of names) {
      const made = containers.create(name, parsePkcs8(world.ivan.key), true);
      for (const form of [name, made.unique, made.fullName]) expect(containers.get(form)).toBe(made);
    }
    // Compared as sets, because the order of the list is not part of the promise.
    expect(new Set(containers.list().map(({ name }) => name))).toEqual(new Set(names));
    containers.remove('a\\b');
    expect(containers.find('a\\b')).toBeUndefined();
    expect(containers.list()).toHaveLength(4);
  });

  it('are never overwritten, neither by name nor by a name that means another one', () => {
    const settings = aProviderFolder();
    const { containers } = new Provider(settings);
    const first = containers.create('ключ', parsePkcs8(world.ivan.key), false);
    const other = new Provider(settings).containers;
    // The unique and the full name of the first container are refused as new names too, since
    // `get` answers to all three forms and could not tell two containers apart.
    for (const name of ['ключ', first.unique, first.fullName]) {
      expect(() => other.create(name, parsePkcs8(world.anna512.key), false)).toThrow();
    }
    // Compares the key of the container made first with the one the other provider finds by name:
    // the refused attempts must not have put another key in its place.
    expect(Buffer.from(containers.openKey(first))).toEqual(
      Buffer.from(containers.openKey(other.get('ключ'))),
    );
  });

  it('keep keys sealed and files closed to others', () => {
    const settings = aProviderFolder();
    const { containers } = new Provider(settings);
    const key = parsePkcs8(world.ivan.key);
    const container = containers.create('ключ', key, false);
    // The secret bytes lie in a different field for each kind of key.
    const value = key.kind === 'zode' ? key.value : key.pkcs8;
    const folder = join(settings.folder, 'keys');
    const [name] = readdirSync(folder);
    const text = readFileSync(join(folder, name!), 'utf8');
    // Looks for 28 characters from inside the Base64 text, so a different beginning or ending
    // cannot hide a match. The name, in contrast, stays readable.
    expect(text).not.toContain(Buffer.from(value).toString('base64').slice(2, 30));
    expect(text).toContain('ключ');
    // The mask drops the file type from `mode` and leaves the permissions: reading and writing for
    // the owner, nothing for others.
    expect(statSync(join(folder, name!)).mode & 0o777).toBe(0o600);
    // `folder` comes last and replaces the one from the second call, so the stranger sees the same
    // files but seals with a different secret.
    const stranger = new Provider({ ...aProviderFolder(), folder: settings.folder });
    expect(() => stranger.containers.openKey(container)).toThrow('другим секретом');
  });

  it('are found by the public key although a byte of its copy is damaged', () => {
    const settings = aProviderFolder();
    const { spki } = parseCertificate(world.ivan.certificate);
    const { unique } = new Provider(settings).containers.create('ключ', parsePkcs8(world.ivan.key), false);
    const file = join(settings.folder, 'keys', `${unique}.key`);
    const text = readFileSync(file);
    const copy = Buffer.from(spki).toString('base64');
    const start = text.indexOf(copy);
    // Damages one character per round, at every seventh place. Flipping the lowest bit turns "A"
    // into "@", which is not Base64, but "B" into "C", which still decodes, to a wrong key. Both
    // kinds of damage have to be survived.
    for (let at = start; at < start + copy.length; at += 7) {
      // A fresh copy of the intact file, so that the damage does not add up over the rounds.
      const damaged = Buffer.from(text);
      damaged[at]! ^= 1;
      writeFileSync(file, damaged);
      const { containers } = new Provider(settings);
      expect(containers.openKey(containers.ofPublicKey(spki)!).length).toBeGreaterThan(32);
    }
  });

  it('take a certificate only for their own key', () => {
    const { containers } = new Provider(aProviderFolder());
    containers.create('ключ', parsePkcs8(world.ivan.key), false);
    containers.setCertificate('ключ', parseCertificate(world.ivan.certificate));
    expect(containers.get('ключ').certificate?.subjectFriendlyName).toBe('Иванов Иван');
    expect(() => containers.setCertificate('ключ', parseCertificate(world.revoked.certificate))).toThrow();
  });
});

describe('certificate stores', () => {
  it('show at once what another process adds and removes', () => {
    const settings = aProviderFolder();
    const [mine, theirs] = [new Provider(settings).stores, new Provider(settings).stores];
    const ivan = certificate(world.ivan.certificate);
    const anna = certificate(world.anna512.certificate);
    // Many rounds without a pause put changes close together, where a reader that relied on a
    // coarse folder time could show an old list.
    for (let i = 0; i < 20; i++) {
      theirs.add('MY', ivan);
      expect(mine.certificates('MY')).toHaveLength(1);
      theirs.add('MY', anna);
      expect(mine.certificates('MY')).toHaveLength(2);
      mine.remove('MY', ivan);
      theirs.remove('MY', anna);
      expect(mine.items()).toHaveLength(0);
    }
  });

  it('show changes also on a disk that counts in whole seconds', () => {
    const settings = aProviderFolder();
    const [mine, theirs] = [new Provider(settings).stores, new Provider(settings).stores];
    const second = Math.floor(Date.now() / 1000);
    const people = [world.ivan, world.anna512].map((holder) => certificate(holder.certificate));
    for (const [i, person] of people.entries()) {
      theirs.add('MY', person);
      // The folder gets the same whole second after both additions, so its time alone cannot
      // reveal the second certificate.
      utimesSync(join(settings.folder, 'stores', 'MY'), second, second);
      expect(mine.certificates('MY')).toHaveLength(i + 1);
    }
  });

  it('are not read anew at each look after the clock was set back', async () => {
    const settings = aProviderFolder();
    const { stores } = new Provider(settings);
    stores.add('MY', certificate(world.ivan.certificate));
    // Three hours and half a second ahead. The fraction sets this time apart from the whole
    // seconds of the previous test.
    const ahead = Math.floor(Date.now() / 1000) + 10_800.5;
    utimesSync(join(settings.folder, 'stores', 'MY'), ahead, ahead);
    stores.certificates('MY');
    await setTimeout(60);
    stores.certificates('MY');
    const reading = vi.spyOn(fs, 'readdirSync');
    // Named imports from `node:fs` follow a change of the `fs` object only after this call.
    // Without it the spy would see no call and the check below would prove nothing.
    syncBuiltinESMExports();
    expect(stores.certificates('MY')).toHaveLength(1);
    expect(reading).not.toHaveBeenCalled();
    // The folder's time now falls back by three hours, so a store that looked only for later times
    // could miss this certificate.
    stores.add('MY', certificate(world.anna512.certificate));
    expect(stores.certificates('MY')).toHaveLength(2);
    reading.mockRestore();
    syncBuiltinESMExports();
  });

  it('report a damaged file, leave it in place and keep the rest', () => {
    const onDamagedFile = vi.fn();
    const settings = { ...aProviderFolder(), onDamagedFile };
    const { stores } = new Provider(settings);
    stores.add('ROOT', certificate(world.root.certificate));
    stores.add('ROOT', certificate(world.issuer.certificate));
    const folder = join(settings.folder, 'stores', 'ROOT');
    const name = `${parseCertificate(world.root.certificate).thumbprint}.cer`;
    const damaged = readFileSync(join(folder, name));
    // The file keeps its name and length, so only its content can give the damage away.
    damaged[100]! ^= 1;
    writeFileSync(join(folder, name), damaged);
    const again = new Provider(settings).stores;
    expect(again.certificates('ROOT').map((c) => c.subjectFriendlyName)).toEqual(['Выпускающий УЦ']);
    // A second look, which must not report the damaged file again.
    expect(again.certificates('ROOT')).toHaveLength(1);
    expect(again.damagedFiles()).toEqual([join(folder, name)]);
    expect(onDamagedFile).toHaveBeenCalledExactlyOnceWith(join(folder, name), expect.any(Error));
    expect(readdirSync(folder)).toHaveLength(2);
  });

  it('keep a certificate that cannot be opened for a moment, and find it again', () => {
    const onDamagedFile = vi.fn();
    const settings = { ...aProviderFolder(), onDamagedFile };
    const { stores } = new Provider(settings);
    const { thumbprint } = parseCertificate(world.root.certificate);
    const folder = join(settings.folder, 'stores', 'ROOT');
    const file = join(settings.folder, 'elsewhere');
    // The link lets the test change what opening the file leads to, without touching the store's
    // folder or its time.
    symlinkSync(file, join(folder, `${thumbprint}.cer`));
    utimesSync(folder, 1, 1);
    // Reading a folder as a file fails for every user, whereas missing permissions would not stop
    // root.
    const fails = () => mkdirSync(file);
    const works = () => {
      rmSync(file, { recursive: true, force: true });
      writeFileSync(file, world.root.certificate);
    };
    fails();
    for (let i = 0; i < 3; i++) expect(stores.certificates('ROOT')).toEqual([]);
    expect(onDamagedFile).toHaveBeenCalledOnce();
    works();
    // The folder's time is still the same, so a failed file has to be tried again and not be
    // remembered as absent.
    expect(stores.certificates('ROOT')).toHaveLength(1);
    rmSync(file);
    fails();
    // The new time makes the store look at the folder again. The file fails once more, but the
    // certificate already read has to stay.
    utimesSync(folder, 2, 2);
    expect(stores.certificates('ROOT')).toHaveLength(1);
  });

  it('hold revocation lists beside certificates', () => {
    const { stores } = new Provider(aProviderFolder());
    const object = parseRevocationList(world.revocationLists[0]!);
    stores.add('CA', { type: 'CRL', object });
    expect(stores.find('CRL', object.thumbprint)?.object.issuerName).toContain('Выпускающий УЦ');
    expect(stores.find('CERTIFICATE', object.thumbprint)).toBeUndefined();
    expect(() => stores.add('../MY', { type: 'CRL', object })).toThrow('store');
  });
});

it('tells once that somebody has changed stores and keys', async () => {
  const settings = aProviderFolder();
  configureProvider(settings);
  const onChange = vi.fn();
  watchProvider(onChange);
  const other = new Provider(settings);
  other.stores.add('ROOT', certificate(world.root.certificate));
  other.containers.create('ключ', parsePkcs8(world.ivan.key), false);
  await vi.waitFor(() => expect(onChange).toHaveBeenCalled());
  other.containers.remove('ключ');
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledTimes(2));

  // Revocations arrive one after the other, as from a slow service.
  for (let revoked = 0; revoked < 8; revoked++) {
    // The first announcement goes out after 50 ms, as none came before it. The second, at 250 ms,
    // falls due about 9,800 ms later, and the rest join its timer. So eight calls have added only
    // one notice so far.
    other.announceChange();
    await setTimeout(250);
  }
  const last = Date.now();
  other.announceChange();
  // Visible at once, because the program may end before the change is announced.
  expect(providerChangedAt()).toBeGreaterThan(last - 5);
  expect(onChange).toHaveBeenCalledTimes(3);
  await vi.waitFor(() => expect(onChange).toHaveBeenCalledTimes(4));
  configureProvider(undefined);
});

it('of two processes that create one file, the second fails and changes nothing', () => {
  const path = join(aProviderFolder().folder, 'file');
  createFile(path, Buffer.from('first'));
  expect(() => createFile(path, Buffer.from('second'))).toThrow('EEXIST');
  expect(readFileSync(path, 'utf8')).toBe('first');
  // Neither attempt leaves a temporary file behind.
  expect(readdirSync(join(path, '..'))).toEqual(['file']);
});

it('there is no provider when its folder cannot be used', () => {
  const settings = aProviderFolder();
  // No folder can be made beneath an ordinary file, whatever rights the user has.
  writeFileSync(join(settings.folder, 'file'), '');
  expect(configureProvider({ ...settings, folder: join(settings.folder, 'file', 'x') })).toBe(false);
  expect(isProviderReady()).toBe(false);
  // An earlier failure does not stick: the next call with a usable folder succeeds.
  expect(configureProvider(settings)).toBe(true);
  expect(isProviderReady()).toBe(true);
  configureProvider(undefined);
});
