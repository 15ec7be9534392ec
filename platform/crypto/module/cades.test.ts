/*
 * Signs small files against time-stamp and OCSP services started for the tests, loads the saved
 * signatures again, and checks their stamps, evidence and trust. `world`, `services` and `ivan`
 * are set up once and shared, while the provider is global state that `configureProvider`
 * replaces. The tests of the last group each install a provider of their own, so tests that rely
 * on the first setup have to run before them. Two tests drive `ServiceCircuitBreaker` directly
 * with made-up failures, because its counting depends on when calls begin and end.
 */
import { once } from 'node:events';
import { readdirSync, rmSync, truncateSync, utimesSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { closeServers, serve } from '../../http/test/servers';
import { ServiceError, type Unreachable } from '../../threads/ThreadPool';
import {
  DataFormat,
  ServiceCircuitBreaker,
  cms,
  configureProvider,
  withAbortSignal,
  utils,
  type pki,
} from '../index';
import { provider } from '../provider/provider';
import {
  AUTHORITY,
  PERSON,
  STAMP_SERVICE,
  openssl,
  serveWorld,
  TestAuthority,
  testFile,
  testWorld,
  type TestWorld,
} from '../test/openssl';
import { aProviderFolder, done, installHolder, trustWorld } from '../test/providerFolder';
import { parseCertificate } from '../x509/certificate';

const { CadesType, SignedDataContentType, StampType } = cms;
let world: TestWorld;
let services: Awaited<ReturnType<typeof serveWorld>>;
let ivan: pki.Certificate;

beforeAll(async () => {
  world = testWorld();
  services = await serveWorld(world);
  configureProvider(aProviderFolder());
  trustWorld(world);
  ivan = installHolder(world.ivan);
});
afterAll(() => services.close());
afterAll(closeServers);

const connection = (address: string): utils.ConnectionSettings =>
  Object.assign(new utils.ConnectionSettings(), { Address: address });

/**
 * Each call builds new settings, so a test can redirect one service without affecting the others.
 */
function cadesParams(type: cms.CadesType): cms.CadesParams {
  const params = new cms.CadesParams();
  params.cadesType = type;
  params.connSettings = connection(services.stampUrl);
  params.ocspSettings = connection(services.ocspUrl);
  return params;
}

/**
 * The signature makes a round trip through a DER file and a second `SignedData`, so the assertions
 * see what was really encoded and not what the signing object still holds in memory.
 */
async function signAndLoad(
  params: cms.CadesParams | cms.TimestampParams,
  name: string,
  detached = false,
  by = ivan,
) {
  const path = testFile(name, `Договор ${name}`);
  const data = new cms.SignedData();
  data.signParams = params;
  data.policies = detached ? ['detached'] : [];
  data.content = { type: SignedDataContentType.url, data: path };
  await done((callback) => data.signAsync(by, callback));
  await done((callback) => data.saveAsync(`${path}.sig`, DataFormat.DER, callback));
  const loaded = new cms.SignedData();
  await done((callback) => loaded.loadAsync(`${path}.sig`, DataFormat.DER, callback));
  // A detached signature does not contain the data, so the loaded object must be told where the
  // file is before it can be verified.
  if (detached) loaded.content = { type: SignedDataContentType.url, data: path };
  return { path, loaded, signer: loaded.signers(0) };
}

describe('CAdES signatures', () => {
  it.each([
    [CadesType.ctCadesT, [StampType.stSignature]],
    [CadesType.ctCadesXLT1, [StampType.stSignature, StampType.stEscStamp]],
    [CadesType.ctCadesA, [StampType.stSignature, StampType.stEscStamp, StampType.stArchive]],
  ])('of type %s carry their stamps and evidence', async (type, stamps) => {
    const { path, loaded, signer } = await signAndLoad(cadesParams(type), `cades-${type}`, type === 3);
    expect([signer.isCades, signer.cadesType]).toEqual([true, type]);
    expect(await done<boolean>((callback) => loaded.verifyAsync(callback, signer))).toBe(true);
    // Each kind is one bit and is asked for alone. The filter keeps this ascending order and
    // `toEqual` compares order, so the stamps in the table above must be listed from the lowest
    // bit to the highest. A stamp of a kind that is not listed fails the test too.
    const kinds = [1, 2, 4, 8] as const;
    expect(kinds.filter((kind) => signer.timestamps(kind).length > 0)).toEqual(stamps);
    for (const stamp of stamps.flatMap((kind) => signer.timestamps(kind))) {
      // These checks return a code and not a boolean: 0 is the good result, so a test for
      // truthiness would be the wrong way round.
      expect(stamp.Verify()).toBe(0);
      expect(stamp.TSACertificate?.subjectFriendlyName).toBe('Служба штампов времени');
      expect(stamp.VerifyCertificate(stamp.TSACertificate!)).toBe(0);
      expect(Math.abs(stamp.Time.getTime() - Date.now())).toBeLessThan(60_000);
    }
    const trust = await signer.checkTrust();
    expect(trust.chain).toMatchObject({ state: 'valid' });
    // The first stamp on the signature sets the proven time, also for the types that carry further
    // stamps.
    expect(trust.provenTime).toEqual(signer.timestamps(StampType.stSignature)[0]!.Time);

    // This must be the same condition as in the call of `signAndLoad` above: only the detached
    // signature needs its data passed separately.
    const content = type === 3 ? ['-content', path] : [];
    // OpenSSL serves as a second, independent implementation. `-cades` makes it check the signing
    // certificate attribute as well, and `-binary` keeps it from converting line endings, which
    // would change the signed bytes.
    const verify = ['cms', '-verify', '-binary', '-cades', '-inform', 'DER', '-in', `${path}.sig`];
    openssl([...verify, ...content, '-CAfile', world.chainFile, '-out', '/dev/null']);
  });

  it('with evidence give the OCSP response about the signer', async () => {
    const { signer } = await signAndLoad(cadesParams(CadesType.ctCadesXLT1), 'ocsp');
    const response = signer.ocspResp!;
    const responder = response.getOcspCert(signer.certificateValues)!;
    expect(responder.subjectFriendlyName).toBe('OCSP');
    expect([response.Status(), response.RespStatus, response.Verify(responder)]).toEqual([0, 0, 0]);
    expect([0, -2146885614]).toContain(response.VerifyCertificate(responder));
    expect(response.ProducedAt.getTime()).toBeGreaterThan(Date.now() - 60_000);
    expect(response.NextUpdate().getTime()).toBeGreaterThan(Date.now());
  });

  it('a plain signature gets stamps on its data and on itself when they are asked for', async () => {
    const params = new cms.TimestampParams();
    // The kinds are bit flags, so one signature can ask for several stamps at once.
    params.stampType = StampType.stContent | StampType.stSignature;
    params.connSettings = connection(services.stampUrl);
    const { signer } = await signAndLoad(params, 'stamps', true);
    for (const kind of [StampType.stContent, StampType.stSignature]) {
      // Comparing with `[0]` checks the count as well as the result: without a stamp the list
      // would be empty, and with two it would be too long.
      expect(signer.timestamps(kind).map((stamp) => stamp.Verify())).toEqual([0]);
    }
  });

  it('fail with the reason when a service cannot be had', async () => {
    const params = cadesParams(CadesType.ctCadesT);
    params.connSettings = connection('');
    await expect(signAndLoad(params, 'none')).rejects.toThrow('адрес службы штампов времени');
    // Normally nothing listens on port 1, so the connection is refused at once and the test does
    // not have to wait for a timeout.
    params.connSettings = connection('http://127.0.0.1:1/');
    await expect(signAndLoad(params, 'none')).rejects.toThrow('127.0.0.1:1');
  });

  it('come about with services that only a root of the user vouches for', async () => {
    const own = new TestAuthority({ subject: '/CN=Свой корень', key: 'ec' });
    const names = ['subjectAltName = DNS:localhost'];
    const host = own.issue({ subject: '/CN=localhost', key: 'ec', extensions: names });
    const secure = await serveWorld(world, host);
    try {
      const params = cadesParams(CadesType.ctCadesXLT1);
      params.connSettings = connection(secure.stampUrl);
      params.ocspSettings = connection(secure.ocspUrl);
      await expect(signAndLoad(params, 'https')).rejects.toThrow('Нет доверия');
      const object = parseCertificate(own.certificate);
      // The root is added only after the first attempt has failed. The same parameters and servers
      // then succeed, which shows that this entry makes the difference.
      provider().stores.add('ROOT', { type: 'CERTIFICATE', object });
      const { signer } = await signAndLoad(params, 'https');
      expect(signer.timestamps(StampType.stSignature)).toHaveLength(1);
      expect(signer.ocspResp).toBeDefined();
    } finally {
      await secure.close();
    }
  });

  it('say that they were stopped while their service was silent', async () => {
    const silent = createServer().listen(0, '127.0.0.1');
    await once(silent, 'listening');
    const { port } = silent.address() as AddressInfo;
    const data = new cms.SignedData();
    const params = cadesParams(CadesType.ctCadesT);
    params.connSettings = connection(`http://127.0.0.1:${port}/`);
    data.signParams = params;
    data.content = { type: SignedDataContentType.url, data: testFile('silent', 'Договор') };
    const stop = new AbortController();
    // The server accepts the connection but never answers. Stopping only once the client has
    // connected ensures that the signature is already waiting for the service, and not cancelled
    // before it begins.
    silent.once('connection', () => stop.abort());
    const signed = done((callback) => data.signAsync(ivan, callback, new ServiceCircuitBreaker(stop.signal)));
    await expect(signed).rejects.toThrow('Операция отменена');
    silent.close();
  });

  it('are given up for a whole run once their service stays silent, but not for one silence that many have met', async () => {
    const services = new ServiceCircuitBreaker();
    const sign = () => services.ask(() => Promise.resolve('подписан'));
    const fail = (reason: Unreachable) =>
      services.ask(async () => {
        // The pause separates the beginning of a call from its end. The breaker ignores a failure
        // only if its call began strictly before the last counted failure ended, so equal clock
        // readings would count.
        await setTimeout(5);
        throw new ServiceError(reason, 'не ответил');
      });
    // All three calls begin before the first one fails. That failure raises the count to 1, and
    // the other two are ignored because they began earlier than it ended. The limit of 2 is not
    // reached, and the success that follows resets the count to 0.
    await Promise.allSettled([1, 2, 3].map(() => fail('silence')));
    expect(await sign()).toBe('подписан');
    // One after the other, each call begins after the previous failure was counted, so the count
    // goes to 1 and then 2 and the breaker gives up. The next call throws the stored error without
    // running its work.
    for (const _ of [1, 2]) await expect(fail('silence')).rejects.toThrow();
    await expect(sign()).rejects.toThrow('не ответил');
  });

  it('are tried again when the connection breaks in the middle of a run, but not at its beginning', async () => {
    const services = new ServiceCircuitBreaker();
    const failures: Error[] = [];
    const sign = () =>
      services.ask(() => {
        const failure = failures.pop();
        return failure ? Promise.reject(failure) : Promise.resolve('подписан');
      });
    const broken = new ServiceError('connection', 'Нет связи');
    failures.push(broken);
    // Nothing has been signed yet, so the time since the last success is infinite and exceeds the
    // 30 seconds of patience. The lost connection is therefore reported at once.
    await expect(sign()).rejects.toThrow('Нет связи');
    expect(await sign()).toBe('подписан');
    // After the success above, both failures fall within the patience: the breaker waits a second
    // after each and succeeds at the third try, so this takes about two real seconds. Such retries
    // are not counted, or else two of them would make it give up.
    failures.push(broken, broken);
    expect(await sign()).toBe('подписан');
    expect(failures).toEqual([]);
  });
});

it('a stopped signature reads no further in its file', async () => {
  const path = testFile('huge.bin', '');
  // Extending the file this way writes no data, so on file systems with sparse files it takes up
  // hardly any space. Reading 100 GB would take far longer than the 500 ms until the abort.
  truncateSync(path, 100_000_000_000);
  const data = new cms.SignedData();
  data.content = { type: SignedDataContentType.url, data: path };
  const signed = withAbortSignal(AbortSignal.timeout(500), () =>
    done((callback) => data.signAsync(ivan, callback)),
  );
  await expect(signed).rejects.toThrow('Операция отменена');
});

describe('evidence about authorities that have several certificates for one key', () => {
  const [hourAgo, minuteAgo] = [60, 1].map((minutes) => new Date(Date.now() - minutes * 60_000));
  // Looks up the provider at each call, so certificates go to the one configured last. Call
  // `configureProvider` first.
  const add = (category: string, der: Uint8Array) =>
    provider().stores.add(category, { type: 'CERTIFICATE', object: parseCertificate(der) });

  /** Makes a signer and a time-stamp service. The CA of each has several chains to a root, of which one is valid. */
  async function manyWays() {
    const [root, silent] = ['Корень', 'Прежний корень'].map(
      (subject) => new TestAuthority({ subject: `/CN=${subject}` }),
    ) as [TestAuthority, TestAuthority];
    const past = new TestAuthority({
      subject: '/CN=Истёкший корень',
      notBefore: hourAgo,
      notAfter: minuteAgo,
    });
    const lists = new Map([root, past].map((one, i) => [`/list${i}`, one.revocationList()]));
    // The map is read at each request, so tests can withdraw lists later. A path that is not in
    // it, such as `/gone`, gets an empty reply, which is no revocation list.
    const address = await serve((request, response) => response.end(lists.get(request.url!)));
    const listAt = (name: string) => `crlDistributionPoints = URI:${address}/${name}`;
    const certified = (name: string) => [...AUTHORITY, listAt(name)];
    const [issuer, ofStamps] = ['CA', 'CA штампов'].map(
      (name) => new TestAuthority({ subject: `/CN=${name}`, extensions: certified('list0') }, root),
    ) as [TestAuthority, TestAuthority];
    lists.set('/own', ofStamps.revocationList());
    // Makes a request with the existing key of a CA, so that another root can certify the same
    // name and key. Whatever that CA has signed then fits each of these certificates.
    const requestOf = ({ keyFile }: TestAuthority, name: string) =>
      openssl(['req', '-new', '-utf8', '-key', keyFile, '-subj', `/CN=${name}`]);

    configureProvider(aProviderFolder());
    for (const { certificate } of [root, silent, past]) add('ROOT', certificate);
    for (const { certificate } of [issuer, ofStamps]) add('CA', certificate);
    const request = requestOf(issuer, 'CA');
    // With the certificate from `root`, the key of `issuer` now has eight: this one has a list but
    // an expired root, three have expired themselves, and three name a list that cannot be had.
    add('CA', past.issueOn(request, { extensions: certified('list1') }));
    const expired = { extensions: AUTHORITY, notBefore: hourAgo, notAfter: minuteAgo };
    for (const _ of [1, 2, 3]) add('CA', root.issueOn(request, expired));
    const unproven = { extensions: certified('gone') };
    for (const _ of [1, 2, 3]) add('CA', silent.issueOn(request, { ...unproven, notBefore: hourAgo }));
    const notAfter = new Date(Date.now() + 500 * 86_400_000);
    add('CA', silent.issueOn(requestOf(ofStamps, 'CA штампов'), { ...unproven, notAfter }));

    const stampService = ofStamps.issue({
      subject: '/CN=Штампы',
      extensions: [...STAMP_SERVICE, listAt('own')],
    });
    const service = await serveWorld({ ...world, issuer, ocspResponder: issuer, stampService });
    // The certificate names the address of its OCSP service, so the service must be running before
    // the certificate is issued.
    const extensions = [...PERSON, `authorityInfoAccess = OCSP;URI:${service.ocspUrl}`];
    const person = installHolder(issuer.issue({ subject: '/CN=Пётр', extensions }));
    // The OCSP service in `cadesParams` answers for another CA, so the one in the certificate is used.
    const params = cadesParams(CadesType.ctCadesXLT1);
    params.connSettings = connection(service.stampUrl);
    const sign = async (name: string) => (await signAndLoad(params, name, false, person)).signer;
    return { roots: [root, silent], issuer, lists, sign, close: service.close };
  }

  it('is found for the one that holds', async () => {
    const { issuer, lists, sign, close } = await manyWays();
    const { certificateValues: values } = await sign('ways');
    const enclosed = [...Array(values.length).keys()].map((i) => values.items(i).data.thumbprint);
    expect(enclosed).toContain(parseCertificate(issuer.certificate).thumbprint);
    // The list must disappear from the server and from the local folder, because either copy would
    // be enough to prove the valid chain.
    lists.delete('/list0');
    const known = join(provider().settings.folder, 'lists');
    for (const name of readdirSync(known)) rmSync(join(known, name));
    // The only chain with all revocation data leads to an expired root.
    await expect(sign('no way')).rejects.toThrow('Неизвестно, отозван ли');
    await close();
  });

  it('proves signatures for years, also with lists that only a check before has fetched', async () => {
    const { roots, lists, sign, close } = await manyWays();
    const signer = await sign('fetched');
    // This check also leaves the lists in the local folder. The next signature depends on them,
    // because the server has none left after `clear`.
    expect((await signer.checkTrust()).chain.state).toBe('valid');
    lists.clear();
    const checked = await sign('checked');
    const path = join(provider().settings.folder, 'lists');
    // Makes the stored lists look an hour old, so that the last signature has to manage with files
    // that were not just fetched.
    for (const name of readdirSync(path)) utimesSync(join(path, name), hourAgo!, hourAgo!);
    const later = await sign('later');
    await close();

    // The new provider knows only the roots. Intermediate certificates and revocation data must
    // now come from the signatures themselves.
    configureProvider(aProviderFolder());
    for (const { certificate } of roots) add('ROOT', certificate);
    // Only `Date` is faked, so real timers keep running and asynchronous work can finish. The
    // clock is moved ahead by 3 × 365 days, and `finally` restores it even if a check rejects.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 365 * 86_400_000 });
    const found = await Promise.all([signer, checked, later].map((one) => one.checkTrust())).finally(() =>
      vi.useRealTimers(),
    );
    expect(found.map(({ chain, provenTime }) => [chain.state, provenTime])).toEqual(
      Array(3).fill(['valid', expect.any(Date)]),
    );
  });
});
