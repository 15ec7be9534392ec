/*
 * Checks certificates against revocation data that come from a small HTTP server in a child
 * process, which serves the test folder and logs each URL it is asked for. `beforeAll` starts it
 * and issues certificates that name a list, an OCSP service or nothing; before each test, a new
 * provider folder gets the root and the issuer, and the log is emptied. Tests change what an
 * authority publishes by writing files and then check again. A repeated
 * `configureProvider(settings)` acts as a restart: the memory is new, the folder stays. Some tests
 * give `RevocationData` a sending function of their own instead.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { readFileSync, readdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import timers, { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { closeServers, serveSecure } from '../../http/test/servers';
import { timeText } from '../asn1/der';
import { parsePkcs8 } from '../keys/privateKey';
import { Certificate } from '../module/certificate';
import { OCSP } from '../module/ocsp';
import {
  AUTHORITY,
  PERSON,
  TestAuthority,
  openssl,
  testFile,
  testFolder,
  testWorld,
  type Holder,
} from '../test/openssl';
import { buildRevocationList } from '../test/buildRevocationList';
import { aProviderFolder } from '../test/providerFolder';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import { forceRevocationRefresh, checkChain, checkChainOnline, trackPendingRevocation } from './chainCheck';
import { PATIENCE_MS, RevocationData } from './revocationData';
import type { SendRequest } from '../trust/http';
import { buildOcspRequest } from '../trust/ocsp';
import { revocationStatus } from '../trust/revocation';
import { configureProvider, provider, type ProviderSettings } from './provider';
import { watchProvider } from './watchProvider';

/** Serves the files of the test folder. Needs its own process, because some tested calls block this one. */
const SERVER = `const { readFileSync, appendFileSync } = require('node:fs');
require('node:http').createServer((request, response) => {
  appendFileSync('asked', request.url + '\\n');
  request.resume().on('end', () => {
    if (request.url.startsWith('/silent')) return;
    const answer = () => {
      try { response.end(readFileSync('.' + request.url)); } catch {
        if (request.url.startsWith('/slow')) setTimeout(answer, 50);
        else response.writeHead(404).end();
      }
    };
    answer();
  });
}).listen(0, '127.0.0.1', function () { console.log(this.address().port); });`;

let server: ChildProcess;
let settings: ProviderSettings;
let address: string;
let rootList: Uint8Array;
let issuer: TestAuthority;
let withList: CertificateData;
let withService: CertificateData;
let withNothing: CertificateData;

/**
 * Negative hours lie ahead: `hoursAgo(-9)` is nine hours from now.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000);

/** A list that is valid between two times, given in hours ago. `revoked` was revoked 15 hours ago. */
function listOf(
  { certificate, key }: Pick<TestAuthority, 'certificate' | 'key'>,
  { from, until }: { from: number; until: number },
  revoked?: CertificateData,
): Uint8Array {
  // The name comes from `certificate` and the signature from `key`, so a pair that does not belong
  // together yields a forged list.
  return buildRevocationList({
    issuer: parseCertificate(certificate).subject,
    thisUpdate: hoursAgo(from),
    nextUpdate: hoursAgo(until),
    number: 1,
    revoked: revoked ? [{ serial: BigInt(`0x${revoked.serial}`), time: hoursAgo(15) }] : [],
    signer: parsePkcs8(key),
  });
}

const inFolder = (name: string): string => join(testFolder(), name);
/** Writes atomically, because the server polls for the file and would send an incomplete one. */
function putAtOnce(name: string, content: Uint8Array): void {
  writeFileSync(inFolder('unfinished'), content);
  renameSync(inFolder('unfinished'), inFolder(name));
}
/**
 * Each URL ends with a line break, so the last part after splitting is empty and is dropped:
 * "/ocsp\n" gives "/ocsp" and "".
 */
const asked = (): string[] => readFileSync(inFolder('asked'), 'utf8').split('\n').slice(0, -1);

beforeAll(async () => {
  const { root } = testWorld();
  server = spawn(process.execPath, ['-e', SERVER], {
    cwd: testFolder(),
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  // The server prints its port once it listens. The port is chosen by the system and goes into the
  // certificates, so nothing with an address can be issued before this line.
  const port = String(await new Promise((resolve) => server.stdout!.once('data', resolve))).trim();
  address = `http://127.0.0.1:${port}`;
  const listAt = (name: string): string => `crlDistributionPoints = URI:${address}/${name}`;
  // The issuer's own certificate names the root's list, so a full check of a person needs two
  // answers: one about the person and one about the issuer.
  issuer = new TestAuthority(
    { subject: '/CN=С адресами', extensions: [...AUTHORITY, listAt('root.crl')] },
    root,
  );
  const issue = (subject: string, ...extensions: string[]) =>
    issuer.issue({ subject, extensions: [...PERSON, ...extensions] });
  const person = issue('/CN=B', `authorityInfoAccess = OCSP;URI:${address}/ocsp`);
  withList = parseCertificate(issue('/CN=A', listAt('issuer.crl')).certificate);
  withService = parseCertificate(person.certificate);
  withNothing = parseCertificate(issue('/CN=C').certificate);
  // Also kept in memory, because many tests enclose it with a signature, so that only the data
  // about the person are in question.
  rootList = root.revocationList();
  writeFileSync(inFolder('root.crl'), rootList);
  writeFileSync(inFolder('issuer.crl'), issuer.revocationList());
  const request = ['-issuer', issuer.certificateFile, '-cert', person.certificateFile, '-reqout', 'ocsp.req'];
  // The answer is prepared once and served to each request for it. A nonce would tie it to a
  // single request.
  openssl(['ocsp', '-no_nonce', ...request]);
  writeFileSync(inFolder('ocsp'), issuer.answerOcsp(readFileSync(inFolder('ocsp.req')), issuer));
});
afterAll(() => server.kill());

beforeEach(() => {
  settings = aProviderFolder();
  configureProvider(settings);
  // Counts of requests then concern one test only.
  writeFileSync(inFolder('asked'), '');
  const { stores } = provider();
  const add = (category: string, der: Uint8Array): void =>
    stores.add(category, { type: 'CERTIFICATE', object: parseCertificate(der) });
  add('ROOT', testWorld().root.certificate);
  add('CA', issuer.certificate);
});

describe('revocation data', () => {
  it('are fetched once from the addresses in the certificates, for all processes', async () => {
    // The check that is not online decides by what is already at hand, and in a new folder that is
    // nothing.
    expect(checkChain({ certificate: withList })).toMatchObject({ reason: 'revocationUnknown' });
    const checks = [withList, withService, withList].map((certificate) => checkChainOnline({ certificate }));
    expect((await Promise.all(checks)).map(({ state }) => state)).toEqual(['valid', 'valid', 'valid']);
    // Three checks lead to three requests: both checks of `withList` share its list, and all three
    // share the root's list about the issuer. Sorted, because the order of arrival is not fixed.
    expect(asked().sort()).toEqual(['/issuer.crl', '/ocsp', '/root.crl']);
    configureProvider(settings);
    // The new provider has fetched nothing, so the verdict rests on what the first one left in the
    // folder.
    expect(checkChain({ certificate: withList }).state).toBe('valid');
  });

  it('outweigh the older list that came with a signature, which counts when nothing newer can be had', async () => {
    const list = `crlDistributionPoints = URI:${address}/late.crl`;
    const person = issuer.issue({ subject: '/CN=D', extensions: [...PERSON, list] });
    const enclosed = [parseRevocationList(issuer.revocationList()), parseRevocationList(rootList)];
    const ask = () =>
      checkChainOnline({ certificate: parseCertificate(person.certificate), revocationLists: enclosed });
    // The server has no such file yet and answers 404, so the enclosed lists decide.
    expect((await ask()).state).toBe('valid');
    // Without the restart, the failure just met would keep the address from being asked again for
    // a while.
    configureProvider(settings);
    writeFileSync(inFolder('late.crl'), issuer.revocationListWith(person, []));
    expect(await ask()).toMatchObject({ reason: 'revoked' });
  });

  it.each([
    ['has expired', { notBefore: hoursAgo(20), notAfter: hoursAgo(9) }],
    ['is by an authority that tells nothing', { notBefore: hoursAgo(20) }],
  ])('are looked for on another way up where one certificate of an authority %s', async (_, times) => {
    const other = new TestAuthority({ subject: '/CN=Прежний корень' });
    // The request carries the issuer's own key and name. Certificates issued on it by `other` are
    // therefore further ways up from the same person.
    const request = openssl(['req', '-new', '-utf8', '-key', issuer.keyFile, '-subj', '/CN=С адресами']);
    // Both roots are trusted, so a check may meet up to three ways that lead nowhere before the
    // one through the issuer's certificate from `beforeAll`, which does name a list.
    const certificates = [
      ['ROOT', other.certificate],
      ...[1, 2, 3].map(() => ['CA', other.issueOn(request, { extensions: AUTHORITY, ...times })] as const),
    ] as const;
    for (const [category, der] of certificates) {
      provider().stores.add(category, { type: 'CERTIFICATE', object: parseCertificate(der) });
    }
    expect(await checkChainOnline({ certificate: withList })).toMatchObject({ state: 'valid' });
  });

  it("that come for an authority's former certificate, which is revoked, clear the one that has replaced it", async () => {
    const { root } = testWorld();
    const list = `crlDistributionPoints = URI:${address}/former.crl`;
    const notAfter = hoursAgo(-99);
    const former = new TestAuthority({ subject: '/CN=F', extensions: [...AUTHORITY, list], notAfter }, root);
    // Names the former certificate as revoked, but not its replacement, which has another serial
    // number.
    writeFileSync(inFolder('former.crl'), root.revocationListWith(former, ['-crl_reason', 'superseded']));
    // The same key and subject as the former certificate, but no list address is added. The list
    // that clears the replacement has to come from the address in the former one.
    const request = openssl(['req', '-new', '-key', former.keyFile, '-subj', '/CN=F']);
    for (const der of [former.certificate, root.issueOn(request, { extensions: AUTHORITY })]) {
      provider().stores.add('CA', { type: 'CERTIFICATE', object: parseCertificate(der) });
    }
    // Signed with the key that both certificates share, this list answers for the person,
    // whichever of the two the check goes through.
    const own = `crlDistributionPoints = URI:${address}/f.crl`;
    const person = former.issue({ subject: '/CN=G', extensions: [...PERSON, own] });
    writeFileSync(inFolder('f.crl'), former.revocationList());
    const certificate = parseCertificate(person.certificate);
    expect(await checkChainOnline({ certificate })).toMatchObject({ state: 'valid' });
  });

  it('that are late leave the verdict open, and decide when they have come, whoever else is silent', async () => {
    // The server never answers an address that begins with "/silent", so this request stays open
    // for the rest of the test.
    const dead = issuer.issue({
      subject: '/CN=M',
      extensions: [...PERSON, `authorityInfoAccess = OCSP;URI:${address}/silent3`],
    });
    const unanswered = parseCertificate(dead.certificate);
    void checkChainOnline({ certificate: unanswered });
    const list = `crlDistributionPoints = URI:${address}/slow.crl`;
    const person = issuer.issue({ subject: '/CN=K', extensions: [...PERSON, list] });
    // With these lists the check can already reach a verdict, but only a preliminary one, because
    // the person's own address has not answered.
    const enclosed = [issuer.revocationList(), rootList].map(parseRevocationList);
    const ask = () =>
      checkChainOnline({ certificate: parseCertificate(person.certificate), revocationLists: enclosed });
    // Fetches the data about the issuer, so that only "slow.crl" is missing.
    await checkChainOnline({ certificate: withNothing });
    const first = ask();
    // As if the user had started the check of another file.
    setTimeout(forceRevocationRefresh, 500);
    // The refresh in the middle must not make the running check fail or pass its verdict off as
    // final.
    expect(await first).toMatchObject({ state: 'valid', isPreliminary: true });
    // `result` comes while the list is still missing; `settled` resolves once the late data have
    // arrived.
    const { result, settled } = await trackPendingRevocation(ask);
    expect(result).toMatchObject({ state: 'valid', isPreliminary: true });
    putAtOnce('slow.crl', issuer.revocationListWith(person, []));
    await settled;
    // The silent service is still being waited for, so `settled` has not depended on it.
    expect(provider().revocationData.isAwaited(unanswered)).toBe(true);
    const final = await ask();
    expect(final).toMatchObject({ reason: 'revoked' });
    expect(final.isPreliminary).toBeUndefined();
  });

  it('are asked for anew after an hour, though they would hold for weeks, and all hear who was revoked', async () => {
    const list = `crlDistributionPoints = URI:${address}/week.crl`;
    const person = issuer.issue({ subject: '/CN=G', extensions: [...PERSON, list] });
    writeFileSync(inFolder('week.crl'), issuer.revocationList());
    const ask = () => checkChainOnline({ certificate: parseCertificate(person.certificate) });
    expect((await ask()).state).toBe('valid');
    writeFileSync(inFolder('week.crl'), issuer.revocationListWith(person, []));
    configureProvider(settings);
    // The address already gives a list that revokes, but the stored one is less than an hour old
    // and counts as recent. That holds after a restart too, because the age is read from the
    // file's time.
    expect((await ask()).state).toBe('valid');
    const onChange = vi.fn();
    watchProvider(onChange);
    const path = join(settings.folder, 'lists');
    for (let time = 0; time < 2; time++) {
      // Two hours exceed the limit of one hour, so the next check asks the address again.
      for (const name of readdirSync(path)) utimesSync(join(path, name), hoursAgo(2), hoursAgo(2));
      expect(await ask()).toMatchObject({ reason: 'revoked' });
      await sleep(500);
      // The first round brings the news of the revocation. The second fetches the same list again,
      // and the count has to stay at one.
      expect(onChange).toHaveBeenCalledTimes(1);
    }
  });

  it('are asked for anew when the computer has slept meanwhile', async () => {
    const check = () => checkChainOnline({ certificate: withService });
    await check();
    // The computer has slept for days, while `performance.now()` has advanced by only two minutes.
    const awake = performance.now() + 120_000;
    // Only the monotonic clock moves, by two minutes, and the answer still counts as recent: no
    // second request.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(awake);
    await check();
    expect(asked().filter((url) => url === '/ocsp')).toHaveLength(1);
    // Now the date jumps 60 hours ahead while `performance.now()` stands still, so the age has to
    // be judged by the date as well. Only `Date` is faked, because the request needs real timers.
    vi.useFakeTimers({ toFake: ['Date'], now: hoursAgo(-60) });
    // In `finally`, so that a failed check does not leave the false date to later tests.
    await check().finally(() => vi.useRealTimers());
    clock.mockRestore();
    expect(asked().filter((url) => url === '/ocsp')).toHaveLength(2);
  });

  it.each(['an older list', 'the list of a stranger'])('are not wiped out by %s', async (what) => {
    const at = `crlDistributionPoints = URI:${address}/replaced.crl`;
    const [revoked, other] = ['/CN=H', '/CN=I'].map((subject) =>
      parseCertificate(issuer.issue({ subject, extensions: [...PERSON, at] }).certificate),
    );
    // In force for another nine hours, but made 18 hours ago, before the revocation of 15 hours
    // ago. It names nobody.
    const older = listOf(issuer, { from: 18, until: -9 });
    const enclosed = [older, rootList].map(parseRevocationList);
    const ask = (certificate: CertificateData) =>
      checkChainOnline({ certificate, revocationLists: enclosed });
    // Newer than the enclosed list, but it ran out an hour ago. What it says about `revoked` has
    // to outlast it, although the older list is still in force.
    writeFileSync(inFolder('replaced.crl'), listOf(issuer, { from: 10, until: 1 }, revoked));
    expect(await ask(revoked!)).toMatchObject({ reason: 'revoked' });
    configureProvider(settings);
    // The issuer's name with another authority's key: by its dates this list would be the newest,
    // but its signature does not fit.
    const forged = { ...issuer, key: testWorld().issuer.key };
    writeFileSync(
      inFolder('replaced.crl'),
      what === 'an older list' ? older : listOf(forged, { from: 1, until: -9 }),
    );
    // `other` names the same address, so its check deals with what lies there now. That must not
    // displace the list that accuses `revoked`.
    await ask(other!);
    expect(await ask(revoked!)).toMatchObject({ reason: 'revoked' });
  });

  it('are kept of each key of an authority that publishes the lists of its new one at the old address', async () => {
    const extensions = [...PERSON, `crlDistributionPoints = URI:${address}/rekeyed.crl`];
    const next = new TestAuthority({ subject: '/CN=Новый ключ' }, issuer);
    // The first two certificates are signed with the old key and the third with the new one, yet
    // all three name the same address.
    const [revoked, other, later] = [issuer, issuer, next].map((one, i) =>
      parseCertificate(one.issue({ subject: `/CN=R${i}`, extensions }).certificate),
    );
    provider().stores.add('CA', { type: 'CERTIFICATE', object: parseCertificate(next.certificate) });
    // The old key's enclosed list is 20 hours old and so knows nothing of the revocation of 15
    // hours ago.
    const enclosed = [rootList, listOf(issuer, { from: 20, until: -9 })].map(parseRevocationList);
    const ask = (certificate?: CertificateData) =>
      checkChainOnline({ certificate: certificate!, revocationLists: enclosed });
    writeFileSync(inFolder('rekeyed.crl'), listOf(issuer, { from: 10, until: -9 }, revoked));
    expect(await ask(revoked)).toMatchObject({ reason: 'revoked' });
    // From now on the address gives only the new key's list, which cannot speak for certificates
    // of the old key.
    writeFileSync(inFolder('rekeyed.crl'), listOf(next, { from: 1, until: -9 }));
    forceRevocationRefresh();
    expect(await ask(other)).toMatchObject({ state: 'valid' });
    expect(await ask(later)).toMatchObject({ state: 'valid' });
    // The old key's list from ten hours ago has to be kept beside the new one. If both shared one
    // place, the accusation would be lost and the enclosed list would clear the certificate.
    expect(await ask(revoked)).toMatchObject({ reason: 'revoked' });
  });

  it('are not wiped out by a service that lags behind, and accuse somebody in all processes', async () => {
    // These hosts are never contacted, because the sending function below answers in their place.
    const services = 'authorityInfoAccess = OCSP;URI:http://late,OCSP;URI:http://first';
    const person = issuer.issue({ subject: '/CN=N', extensions: [...PERSON, services] });
    const [certificate, itsIssuer] = [person, issuer].map((one) => parseCertificate(one.certificate));
    const question = { certificate: certificate!, issuer: itsIssuer! };
    const answer = (...more: string[]) => issuer.answerOcsp(buildOcspRequest(question), issuer, more);
    // Made before the revocation, so it stays a validly signed but outdated answer.
    let good: Uint8Array | undefined = answer();
    issuer.revoke(person);
    let ofFirst: Uint8Array | undefined;
    let release: () => void;
    // The executor runs at once, so `release` is set before anybody calls it.
    const released = new Promise<void>((resolve) => (release = resolve));
    const onNews = vi.fn();
    const folder = join(settings.folder, 'lagging');
    const data = new RevocationData(
      folder,
      async ({ url }) => {
        // Created at the first request, after the revocation, and then repeated unchanged until
        // the test replaces it.
        if (url === 'http://first') return (ofFirst ??= answer());
        await released;
        if (!good) throw new Error('It is gone');
        return good;
      },
      onNews,
    );
    const status = (known = data) => {
      const now = new Date();
      const answers = { ocspResponses: known.ocspAnswers, revocationLists: [], certificates: [] };
      return revocationStatus({ ...question, ...answers, time: now, now }).state;
    };
    // Returns with the accusing answer while the other service is still held back. Its outdated
    // answer comes only after `release`.
    await data.fetch(certificate!, itsIssuer!);
    release!();
    await data.settled(certificate!);
    expect(status()).toBe('revoked');
    // Both services now give the outdated answer, as if the first had fallen back too. The stored
    // accusation is newer and has to win, without a second notice.
    ofFirst = good;
    data.askAnew();
    await data.fetch(certificate!, itsIssuer!);
    expect(status()).toBe('revoked');
    expect(onNews).toHaveBeenCalledTimes(1);

    // Receives nothing but the outdated answer, so it can know of the revocation only from the
    // shared folder. It has to accuse both before and after its own fetch.
    const other = new RevocationData(folder, () => Promise.resolve(good!));
    const witness = new RevocationData(folder, ({ url }) =>
      url === 'http://first' ? Promise.resolve(answer()) : Promise.reject(new Error('It is gone')),
    );
    for (const one of [other, witness]) {
      expect(status(one)).toBe('revoked');
      await one.fetch(certificate!, itsIssuer!);
      expect(status(one)).toBe('revoked');
    }
    // The CA withdraws the revocation.
    good = undefined;
    // A line of an OpenSSL index: "V" for valid, the expiry 99 hours ahead, no revocation time,
    // then serial, file name and subject. The responder takes the status from it instead of from
    // the issuer's own register.
    const register = `V\t${timeText(hoursAgo(-99))}\t\t${certificate!.serial}\tunknown\t/CN=N\n`;
    ofFirst = answer('-index', testFile('restored.txt', register));
    data.askAnew();
    await data.fetch(certificate!, itsIssuer!);
    // Withdrawing the accusation acts on all three. `other` still holds a good answer of its own,
    // whereas the witness has received only accusing ones and is left with no verdict, so it has
    // to ask again.
    expect([status(), status(other), status(witness)]).toEqual(['good', 'good', 'unknown']);
    expect(witness.knows(certificate!, itsIssuer!)).toBe(false);
  });

  it('come from a server that only a root of the user vouches for', async () => {
    const own = new TestAuthority({ subject: '/CN=Свой корень', key: 'ec' });
    const names = ['subjectAltName = DNS:localhost'];
    const host = own.issue({ subject: '/CN=localhost', key: 'ec', extensions: names });
    // Gives the same list for each path, over TLS with a certificate that only `own` vouches for.
    const url = await serveSecure(host, (_, response) => response.end(issuer.revocationList()));
    const list = `crlDistributionPoints = URI:${url}/list.crl`;
    const person = issuer.issue({ subject: '/CN=S', extensions: [...PERSON, list] });
    const object = parseCertificate(own.certificate);
    // Adding the root now is early enough, because `trustedRoots` is read from the store for each
    // request and not once at the start.
    provider().stores.add('ROOT', { type: 'CERTIFICATE', object });
    expect((await checkChainOnline({ certificate: parseCertificate(person.certificate) })).state).toBe(
      'valid',
    );
    closeServers();
  });

  it.each([
    ['with', ['-crl_reason', 'certificateHold']],
    ['without', []],
  ])('clear who was only suspended, as soon as somebody asks again: %s a reason', async (_, reason) => {
    const list = `crlDistributionPoints = URI:${address}/hold.crl`;
    const person = issuer.issue({ subject: '/CN=O', extensions: [...PERSON, list] });
    const ask = () => checkChainOnline({ certificate: parseCertificate(person.certificate) });
    writeFileSync(inFolder('hold.crl'), issuer.revocationListWith(person, reason));
    expect(await ask()).toMatchObject({ reason: 'revoked' });
    // `revocationListWith` has named the person for that one list only, so the next plain list is
    // free of him.
    writeFileSync(inFolder('hold.crl'), issuer.revocationList());
    // Needed because the accusing list is still recent and would otherwise not be asked for again
    // within the hour.
    forceRevocationRefresh();
    expect((await ask()).state).toBe('valid');
  });

  it.each(['list', 'service'])(
    'clear who was suspended by his %s, though the other says so first',
    async (by) => {
      const list = `crlDistributionPoints = URI:${address}/restored.crl`;
      const service = `authorityInfoAccess = OCSP;URI:${address}/restored`;
      const person = issuer.issue({ subject: '/CN=U', extensions: [...PERSON, list, service] });
      const other = issuer.issue({ subject: '/CN=V', extensions: [...PERSON, list] });
      const [certificate, itsIssuer] = [person, issuer].map((one) => parseCertificate(one.certificate));
      const ask = (who = certificate!) => checkChainOnline({ certificate: who });
      const request = buildOcspRequest({ certificate: certificate!, issuer: itsIssuer! });
      // "R" marks a revoked entry, with the revocation time after the expiry. The slice leaves a
      // two-digit year: "20300102030405Z" becomes "300102030405Z".
      const register = `R\t${timeText(hoursAgo(-99))}\t${timeText(hoursAgo(1)).slice(-13)}\t${certificate!.serial}\tunknown\t/CN=U\n`;
      const suspended = ['-index', testFile('accused.txt', register)];
      // An empty body is neither a list nor an OCSP answer, so in each case only one of the two
      // sources accuses.
      const nothing = new Uint8Array();
      const accusing: [Uint8Array, Uint8Array] =
        by === 'list'
          ? [nothing, issuer.revocationListWith(person, [])]
          : [issuer.answerOcsp(request, issuer, suspended), nothing];
      // Both sources clear the person now. The one that accused him has to be heard again, even if
      // the other has already given a good answer.
      const good = [issuer.answerOcsp(request, issuer), issuer.revocationList()] as const;
      const put = (answer: Uint8Array, revocationList: Uint8Array): void => {
        writeFileSync(inFolder('restored'), answer);
        writeFileSync(inFolder('restored.crl'), revocationList);
      };
      put(...accusing);
      expect(await ask()).toMatchObject({ reason: 'revoked' });
      put(...good);
      forceRevocationRefresh();
      // The check of another certificate fetches the list.
      if (by === 'service') await ask(parseCertificate(other.certificate));
      expect((await ask()).state).toBe('valid');
    },
  );

  it('clear in all processes who was suspended, also while the list that names him is in force', async () => {
    const addresses = [
      'authorityInfoAccess = OCSP;URI:http://ocsp',
      'crlDistributionPoints = URI:http://list',
    ];
    const person = issuer.issue({ subject: '/CN=T', extensions: [...PERSON, ...addresses] });
    const [certificate, itsIssuer] = [person, issuer].map((one) => parseCertificate(one.certificate));
    const question = { certificate: certificate!, issuer: itsIssuer! };
    // The same list is sent during the whole test, so it goes on naming the person even after the
    // service has cleared him.
    const list = issuer.revocationListWith(person, ['-crl_reason', 'certificateHold']);
    const register = `R\t${timeText(hoursAgo(-99))}\t${timeText(hoursAgo(1)).slice(-13)}\t${certificate!.serial}\tunknown\t/CN=T\n`;
    const answer = (...more: string[]) => issuer.answerOcsp(buildOcspRequest(question), issuer, more);
    // Many services give no reason for a revocation.
    let status: Uint8Array | undefined = answer('-index', testFile('suspended.txt', register));
    // While `status` is undefined, the service has no usable answer to give.
    const send: SendRequest = ({ url }) => Promise.resolve(url === 'http://list' ? list : status!);
    const folder = join(settings.folder, 'suspended');
    // Two objects on one folder stand for two processes.
    const processes = [new RevocationData(folder, send), new RevocationData(folder, send)] as const;
    const states = () =>
      processes.map(({ ocspAnswers, lists }) => {
        const now = new Date();
        const data = { ocspResponses: ocspAnswers, revocationLists: lists, certificates: [] };
        return revocationStatus({ ...question, ...data, time: now, now }).state;
      });
    for (const one of processes) await one.fetch(certificate!, itsIssuer!);
    status = undefined;
    processes[0].askAnew();
    await processes[0].fetch(certificate!, itsIssuer!);
    // Both have fetched the same list, but it is held once.
    expect(processes[1].lists).toHaveLength(1);
    expect(states()).toEqual(['revoked', 'revoked']);
    // The times in OCSP responses have a resolution of one second.
    await sleep(1100);
    // The second round fetches the accusing list again together with a new good answer, and the
    // person has to stay cleared.
    for (let time = 0; time < 2; time++) {
      status = answer();
      processes[0].askAnew();
      await processes[0].fetch(certificate!, itsIssuer!);
      // Only the first has asked again; the second has to learn of it through the folder.
      expect(states()).toEqual(['good', 'good']);
    }
  });

  it('are replaced when they were dated in the future', async () => {
    const list = `crlDistributionPoints = URI:${address}/future.crl`;
    const person = issuer.issue({ subject: '/CN=P', extensions: [...PERSON, list] });
    const ask = () => checkChainOnline({ certificate: parseCertificate(person.certificate) });
    // Begins in 999 hours and ends in 1,999, so it proves nothing today. By its date alone it
    // would count as newer than the real list and block it for weeks.
    writeFileSync(inFolder('future.crl'), listOf(issuer, { from: -999, until: -1999 }));
    expect(await ask()).toMatchObject({ reason: 'revocationUnknown' });
    writeFileSync(inFolder('future.crl'), issuer.revocationList());
    forceRevocationRefresh();
    expect((await ask()).state).toBe('valid');
  });

  it('are awaited from a service that is slow to tell about somebody else', async () => {
    // The server holds a request for a path that begins with "/slow" until the file appears.
    const service = `authorityInfoAccess = OCSP;URI:${address}/slowocsp`;
    const [other, person] = ['/CN=Q', '/CN=R'].map((subject) =>
      issuer.issue({ subject, extensions: [...PERSON, service] }),
    );
    const enclosed = [issuer.revocationList(), rootList].map(parseRevocationList);
    const ask = ({ certificate }: Holder) =>
      checkChainOnline({ certificate: parseCertificate(certificate), revocationLists: enclosed });
    // This check ends without an answer, and its request is still open when the second person is
    // checked. The slowness met here must not keep the service from being awaited for him.
    await ask(other!);
    const { result, settled } = await trackPendingRevocation(() => ask(person!));
    expect(result).toMatchObject({ state: 'valid', isPreliminary: true });
    issuer.revoke(person!);
    // One file has to serve both open requests, so the answer covers both certificates.
    const both = [other!, person!].flatMap(({ certificateFile }) => ['-cert', certificateFile]);
    openssl(['ocsp', '-no_nonce', '-issuer', issuer.certificateFile, ...both, '-reqout', 'both.req']);
    putAtOnce('slowocsp', issuer.answerOcsp(readFileSync(inFolder('both.req')), issuer));
    await settled;
    expect(await ask(person!)).toMatchObject({ reason: 'revoked' });
  });

  it('still accuse who was revoked before a stamped signature, though the certificate has expired', async () => {
    const issue = (subject: string, name: string, term = {}) => {
      const list = `crlDistributionPoints = URI:${address}/${name}`;
      return parseCertificate(issuer.issue({ subject, extensions: [...PERSON, list], ...term }).certificate);
    };
    // Valid from 20 to 2 hours ago. The signature was stamped 10 hours ago, within that term but
    // after the revocation of 15 hours ago.
    const certificate = issue('/CN=F', 'old.crl', { notBefore: hoursAgo(20), notAfter: hoursAgo(2) });
    // The enclosed list covers the time of the signature but names nobody, so the first verdict is
    // valid.
    const enclosed = [listOf(issuer, { from: 18, until: 2 }), rootList].map(parseRevocationList);
    const ask = () => checkChainOnline({ certificate, time: hoursAgo(10), revocationLists: enclosed });
    expect((await ask()).state).toBe('valid');
    configureProvider(settings);
    // Made an hour ago, after the certificate expired, and it still names it.
    writeFileSync(inFolder('old.crl'), listOf(issuer, { from: 1, until: -9 }, certificate));
    // A CA may have several lists: a list from another address says nothing about this certificate.
    writeFileSync(inFolder('others.crl'), listOf(issuer, { from: 1, until: -9 }));
    expect((await checkChainOnline({ certificate: issue('/CN=J', 'others.crl') })).state).toBe('valid');
    expect(await ask()).toMatchObject({ reason: 'revoked' });
  });

  it('hold a check for seconds where a service is silent, and the next ones not at all', async () => {
    const issue = (...extensions: string[]) =>
      parseCertificate(
        issuer.issue({ subject: '/CN=E', extensions: [...PERSON, ...extensions] }).certificate,
      );
    const service = (name: string) => `authorityInfoAccess = OCSP;URI:${address}/${name}`;
    // An OCSP service that never answers is the only source for this certificate.
    const alone = issue(service('silent'));
    const check = (certificate: CertificateData) => checkChainOnline({ certificate });
    const unanswered = { state: 'invalid', isPreliminary: true };
    // Both checks run together and end without proof, but the verdict stays preliminary, because
    // an answer could still come.
    expect(await Promise.all([alone, alone].map(check))).toMatchObject([unanswered, unanswered]);

    // From here on, a check that waits for the whole `PATIENCE_MS` exceeds the time limit of this test.
    const wait = timers.setTimeout;
    const waiting = vi
      .spyOn(timers, 'setTimeout')
      .mockImplementation((ms, ...given) => wait(ms === PATIENCE_MS ? 3_600_000 : ms, ...given));
    // Carries the spy over to named imports of the timers module; otherwise the waiting under test
    // would not go through it.
    syncBuiltinESMExports();
    const withBoth = [1, 2, 3].map((i) =>
      issue(service(`silent${i}`), `crlDistributionPoints = URI:${address}/issuer.crl`),
    );
    const states = [];
    // One after the other, so that each check would show a wait of its own.
    for (const certificate of [alone, issue(service('silent')), ...withBoth])
      states.push((await check(certificate)).state);
    expect(states).toEqual(['invalid', 'invalid', 'valid', 'valid', 'valid']);
    // Three checks of two certificates name this address, but it is asked once. After its silence
    // it is left alone for a while.
    expect(asked().filter((url) => url === '/silent')).toHaveLength(1);
    waiting.mockRestore();
    syncBuiltinESMExports();

    // Checks of the same certificate that run together share the list that one of them has fetched.
    const shared = issue(service('silent4'), `crlDistributionPoints = URI:${address}/shared.crl`);
    writeFileSync(inFolder('shared.crl'), issuer.revocationList());
    // Staggered starts let the later checks join while the first is under way. For each of them
    // the shared list settles the verdict, so none stays preliminary although the service is
    // silent.
    const together = [0, 100, 200].map(async (delayMs) => {
      await sleep(delayMs);
      return checkChainOnline({ certificate: shared });
    });
    for (const result of await Promise.all(together)) {
      expect([result.state, result.isPreliminary]).toEqual(['valid', undefined]);
    }
  });

  it('are asked for over a few connections at a time, and each certificate gets its answer', async () => {
    // Keeps a running count of open requests: each start appends the last number plus one, each
    // end the last number minus one. `open` is declared further down, but this function runs only
    // after that.
    const ask = vi.fn<SendRequest>(async ({ url }) => {
      open.push(open.at(-1)! + 1);
      await new Promise((resolve) => setTimeout(resolve, 5));
      open.push(open.at(-1)! - 1);
      // Not a real list. The test counts requests and does not look at verdicts.
      return Buffer.from(url);
    });
    const open = [0];
    const data = new RevocationData(join(settings.folder, 'few'), ask);
    const issuerData = parseCertificate(issuer.certificate);
    // Each copy gets an address of its own, because equal addresses would share one request.
    const many = Array.from({ length: 30 }, (_, i) => ({ ...withList, crlUrls: [`${address}/${i}`] }));
    await Promise.all(many.map((certificate) => data.fetch(certificate, issuerData)));
    // All 30 are asked for, and never more than eight at the same time.
    expect([ask.mock.calls.length, Math.max(...open)]).toEqual([30, 8]);
  });

  it('leave a certificate unproven when there is no address or nobody answers', async () => {
    expect(await checkChainOnline({ certificate: withNothing })).toMatchObject({
      reason: 'revocationUnknown',
    });
    // The test folder is shared, so the file is gone for the tests below as well. Tests that need
    // it have to stand above.
    rmSync(inFolder('issuer.crl'));
    for (let i = 0; i < 3; i++) {
      expect((await checkChainOnline({ certificate: withList })).state).toBe('invalid');
    }
    // Three checks lead to one request, because a failed address is not asked again at once.
    expect(asked().filter((url) => url === '/issuer.crl')).toHaveLength(1);
  });

  it('are asked for at once when the user wants to know, whatever came of it just before', async () => {
    const list = `crlDistributionPoints = URI:${address}/back.crl`;
    const person = issuer.issue({ subject: '/CN=L', extensions: [...PERSON, list] });
    const ask = () => checkChainOnline({ certificate: parseCertificate(person.certificate) });
    expect((await ask()).state).toBe('invalid');
    writeFileSync(inFolder('back.crl'), issuer.revocationList());
    // The list is there by now, but the failure just met still holds, until the user asks for a
    // refresh.
    expect((await ask()).state).toBe('invalid');
    forceRevocationRefresh();
    expect((await ask()).state).toBe('valid');
    writeFileSync(inFolder('back.crl'), issuer.revocationListWith(person, []));
    // A success holds in the same way: the earlier list is recent, so the revocation shows only
    // after the next refresh.
    expect((await ask()).state).toBe('valid');
    forceRevocationRefresh();
    expect(await ask()).toMatchObject({ reason: 'revoked' });
  });

  it('are not asked for in the name of a stranger', async () => {
    provider().stores.remove('ROOT', {
      type: 'CERTIFICATE',
      object: parseCertificate(testWorld().root.certificate),
    });
    expect(await checkChainOnline({ certificate: withList })).toMatchObject({ reason: 'issuerNotFound' });
    // The chain has to reach a trusted root first. Until then, the addresses in its certificates
    // are not contacted.
    expect(asked()).toEqual([]);
  });

  it('can be asked of an OCSP service while the caller waits', () => {
    // Nothing is awaited here: the results are there as soon as the calls return. The service
    // sends the answer that `beforeAll` has prepared for this certificate.
    const response = new OCSP(new Certificate({ data: withService }));
    expect([response.RespStatus, response.Status(), response.Verify()]).toEqual([0, 0, 0]);
  });
});
