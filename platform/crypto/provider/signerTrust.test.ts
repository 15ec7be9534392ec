/*
 * Checks how the verdict on a signer depends on the time stamp, the revocation lists at hand and
 * the clock. Tests sign through `stamped` while the clock is real, then move only `Date` forward
 * and call the returned check. Between checks they change what can be known about revocation,
 * either by importing lists with `know` or by changing the list that a local server hands out. The
 * certificates of `world` are shared by all tests, while the provider folder is configured anew
 * before each one.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { closeServers, serve } from '../../http/test/servers';
import { signWithStamps } from '../cms/signWithStamps';
import { parsePkcs8 } from '../keys/privateKey';
import { buildRevocationList } from '../test/buildRevocationList';
import { PERSON, serveWorld, STAMP_SERVICE, TestAuthority, testWorld, type Holder } from '../test/openssl';
import { aProviderFolder, trustWorld } from '../test/providerFolder';
import { parseCertificate } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import { forceRevocationRefresh, checkChainOnline } from './chainCheck';
import { configureProvider, provider } from './provider';
import { checkSignerTrust } from './signerTrust';

const world = testWorld();
const YEARS_MS = 3 * 365 * 86_400_000;
/** The revocation lists of this CA cannot be downloaded, only imported. */
const stampAuthority = new TestAuthority({ subject: '/CN=УЦ службы штампов' }, world.root);
const closing: (() => Promise<void>)[] = [];

// No revocation lists are installed, so a status stays unknown until a test imports a list or lets
// one be downloaded.
beforeEach(() => {
  configureProvider(aProviderFolder());
  trustWorld({ ...world, revocationLists: [] });
});
// Signing and the validity dates of new certificates start from `Date.now()`, so the next test
// needs the real clock again.
afterEach(() => vi.useRealTimers());
afterAll(closeServers);
afterAll(() => Promise.all(closing.map((close) => close())));

const know = (...lists: Uint8Array[]) =>
  lists.forEach((der) => provider().stores.add('CA', { type: 'CRL', object: parseRevocationList(der) }));

/** Signs with a time stamp, but without revocation data. Returns a function that checks this signature as of now. */
async function stamped(holder: Holder, stampService = world.stampService) {
  const services = await serveWorld({ ...world, stampService });
  closing.push(services.close);
  const certificate = parseCertificate(holder.certificate);
  const content = { kind: 'bytes', bytes: Buffer.from('Договор на миллион') } as const;
  // The signature carries the certificate of `stampAuthority`, because the check takes
  // intermediate certificates from there when it builds the chain of the stamp service.
  const chain = [world.issuer, stampAuthority].map((one) => parseCertificate(one.certificate));
  const signedData = await signWithStamps(
    { content, certificate, privateKey: parsePkcs8(holder.key), chain },
    { level: 'T', timeStampService: { url: services.stampUrl } },
  );
  return () => checkSignerTrust({ signedData, signer: signedData.signers[0]!, certificate });
}

it('nobody is called expired as long as the service that stamped the signature may be trusted', async () => {
  const check = await stamped(
    world.ivan,
    stampAuthority.issue({ subject: '/CN=Служба штампов', extensions: STAMP_SERVICE }),
  );
  const lists = [world.issuer, world.root].map((authority) => authority.revocationList());
  const ofStamps = stampAuthority.revocationList();
  // Only `Date` is faked: timers and network calls go on as usual, so downloads during a check can
  // still finish.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + YEARS_MS });
  const doubted = { doubtedService: { reason: 'revocationUnknown' }, provenTime: undefined };
  expect(await check()).toMatchObject({ ...doubted, chain: { reason: 'revocationUnknown' } });
  // These lists settle the signer but not the stamp service, so the chain becomes valid while the
  // stamp still proves no time.
  know(...lists);
  expect(await check()).toMatchObject({ ...doubted, chain: { state: 'valid' } });
  know(ofStamps);
  const proven = await check();
  expect(proven).toMatchObject({ chain: { state: 'valid' }, provenTime: expect.any(Date) });
  expect(proven.doubtedService).toBeUndefined();
});

it('waits for nobody when an unknown service has stamped what an expired certificate has signed', async () => {
  const asked = vi.fn();
  const url = await serve(asked);
  const holder = world.issuer.issue({
    subject: '/CN=Бывший',
    extensions: [...PERSON, `crlDistributionPoints = URI:${url}`],
    notAfter: new Date(Date.now() + 60_000),
  });
  // This authority is not issued by `world.root`, so its stamp service fails for more than missing
  // revocation data. Its stamp therefore cannot count, and the signer is not checked as of the
  // stamp's time.
  const stranger = new TestAuthority({ subject: '/CN=Чужой УЦ' });
  const check = await stamped(
    holder,
    stranger.issue({ subject: '/CN=Чужие штампы', extensions: STAMP_SERVICE }),
  );
  know(world.root.revocationList());
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 120_000 });
  expect(await check()).toMatchObject({ chain: { reason: 'expired' }, isPreliminary: false });
  // `asked` never answers, so any request to it would be left hanging.
  expect(asked).not.toHaveBeenCalled();
});

it.each([
  ['valid', 'its signer was cleared after the stamp', ['in force', 'expired']],
  ['revocationUnknown', 'nobody checked it before', ['expired']],
  ['revocationUnknown', 'a list has named the signer since', ['in force', 'revoked', 'expired']],
] as const)(
  'a stamped signature whose certificate has expired is %s when %s',
  async (verdict, _, moments) => {
    // The server reads this variable at each request, so assigning a new list changes the next
    // download.
    let list = new Uint8Array();
    const url = await serve((_, response) => response.end(list));
    const extensions = [...PERSON, `crlDistributionPoints = URI:${url}`];
    const start = Date.now();
    const at = (hours: number) => new Date(start + hours * 3_600_000);
    // The signer's certificate ends after 10 hours and the colleague's after 100. At hour 20 only
    // the first has expired, so the colleague's check can still fetch the list.
    const [holder, colleague] = ['/CN=Годовой', '/CN=Коллега'].map((subject, i) =>
      world.issuer.issue({ subject, extensions, notAfter: at(10 + i * 90) }),
    ) as [Holder, Holder];
    const check = await stamped(
      holder,
      stampAuthority.issue({ subject: '/CN=Служба штампов', extensions: STAMP_SERVICE }),
    );
    // With these lists the stamp service can be trusted from the start, which leaves the signer's
    // own revocation status to decide the verdict.
    know(world.root.revocationList(), stampAuthority.revocationList());
    const serial = BigInt(`0x${parseCertificate(holder.certificate).serial}`);
    const hours = { 'in force': 1, revoked: 5, expired: 20 };
    let trust;
    for (const moment of moments) {
      vi.useFakeTimers({ toFake: ['Date'], now: at(hours[moment]) });
      // The list of hour 20 names nobody, even after the one of hour 5 has named the signer. Being
      // absent from a list issued after the certificate ended at hour 10 must not clear the
      // signer.
      list = buildRevocationList({
        issuer: parseCertificate(world.issuer.certificate).subject,
        thisUpdate: at(hours[moment] - 0.5),
        nextUpdate: at(hours[moment] + 2),
        number: hours[moment],
        // The key was stolen before the signature was made.
        revoked: moment === 'revoked' ? [{ serial, time: at(-5), reason: 1 }] : [],
        signer: parsePkcs8(world.issuer.key),
      }) as typeof list;
      forceRevocationRefresh();
      // The check of another certificate fetches the list that revokes the signer.
      await checkChainOnline({ certificate: parseCertificate(colleague.certificate) });
      // At the moment "revoked" the signer is not checked, so the last check has to take the
      // revocation from what the colleague's check fetched. Each row ends with "expired", so
      // `trust` is set after the loop.
      if (moment !== 'revoked') trust = await check();
    }
    const { chain } = trust!;
    expect(chain.state === 'valid' ? chain.state : chain.reason).toBe(verdict);
  },
);

it('whoever was revoked after his stamped signature stays its signer, from the first check on', async () => {
  let list = new Uint8Array();
  const server = createServer((_, response) => response.end(list)).listen(0, '127.0.0.1');
  closing.push(() => new Promise((resolve) => server.close(() => resolve())));
  // The port is chosen by the system, and `address()` returns null until the server listens.
  await once(server, 'listening');
  const address = `URI:http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const holder = world.issuer.issue({
    subject: '/CN=Уволенный',
    extensions: [...PERSON, `crlDistributionPoints = ${address}`],
  });
  const check = await stamped(holder);
  know(world.root.revocationList());
  // Counts from the current `Date`, so the list must be built before the clock is faked. With the
  // stamp at about minute 0, the revocation falls at 1, the list at 2 and the check at 3.
  const at = (minutes: number) => new Date(Date.now() + minutes * 60_000);
  // The only list that also covers the time-stamp service.
  list = buildRevocationList({
    issuer: parseCertificate(world.issuer.certificate).subject,
    thisUpdate: at(2),
    nextUpdate: at(60),
    number: 9,
    revoked: [{ serial: BigInt(`0x${parseCertificate(holder.certificate).serial}`), time: at(1) }],
    signer: parsePkcs8(world.issuer.key),
  }) as typeof list;
  vi.useFakeTimers({ toFake: ['Date'], now: at(3) });
  // In the first round the stamp service is still unknown until the signer's check downloads the
  // list, so the service has to be checked again. The second round must reach the same verdict
  // with the list already fetched.
  for (let i = 0; i < 2; i++) expect((await check()).chain.state).toBe('valid');
});
