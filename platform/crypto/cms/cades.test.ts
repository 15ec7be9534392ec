/*
 * Signs a short contract on the CAdES levels with `signWithStamps` and examines the stamps and
 * evidence in the result, in part with the openssl command as a second opinion. Stamps and OCSP
 * answers come from servers that `serveWorld` starts for a world of test certificates, and `order`
 * holds their addresses. Before each test `know` configures the provider with the CRLs of that
 * world; a test that needs other revocation data calls `know` again before it signs. The tests of
 * refusals change one circumstance, such as a silent server, a suspended authority or a slow
 * clock, and expect the message or state that belongs to it.
 */
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { closeServers, serve, serveBytes } from '../../http/test/servers';
import { hashBytes } from '../algorithms/hash';
import { Tag, constructedContextTag, readBer } from '../asn1/ber';
import { der, derOctets, derOid, derSequence } from '../asn1/der';
import { toHex } from '../bytes';
import { parsePkcs8 } from '../keys/privateKey';
import {
  AUTHORITY,
  openssl,
  PERSON,
  serveWorld,
  STAMP_SERVICE,
  testFile,
  testWorld,
  TestAuthority,
  tryOpenssl,
  type Holder,
} from '../test/openssl';
import { configureProvider, provider } from '../provider/provider';
import { buildRevocationList } from '../test/buildRevocationList';
import { aProviderFolder, trustWorld } from '../test/providerFolder';
import { requestTimeStamp } from '../trust/timeStamp';
import { parseCertificate } from '../x509/certificate';
import { cadesLevel, checkStamp, stampsOf, type StampKind } from './cades';
import { encodeAttribute, evidenceOf } from './evidence';
import { sign } from './sign';
import { signWithStamps, type TimestampOptions } from './signWithStamps';
import { DATA, encodeSignedData, readSignedData, type SignedData } from './signedData';
import { AttributeOid, withUnsigned } from './signerInfo';
import { evidenceBytes } from './stampImprints';
import { findSignerCertificate, verifySigner } from './verifySigner';

const world = testWorld();
const identity = (holder: Holder) => ({
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
});
/** Configures a provider with these CRLs, and with these CAs besides those of the test world. */
function know(revocationLists: readonly Uint8Array[], ...authorities: readonly TestAuthority[]): void {
  // This has to come first, because `provider()` below must return the provider configured here
  // when the authorities are added to its stores.
  configureProvider(aProviderFolder());
  trustWorld({ ...world, revocationLists });
  for (const { certificate } of authorities) {
    const object = parseCertificate(certificate);
    // A self-signed authority belongs in ROOT, one that was issued by another authority in CA. For
    // `know(lists, parent, middle)` that means `parent` in ROOT and `middle` in CA, so that a
    // chain from a person over `middle` ends at `parent`.
    provider().stores.add(object.isSelfSigned ? 'ROOT' : 'CA', { type: 'CERTIFICATE', object });
  }
}
/**
 * The openssl call for detached signatures names this file as plain `contract`, so the name must
 * be the same in both places.
 */
const contract = { kind: 'file', path: testFile('contract', 'Договор') } as const;

describe('CAdES', () => {
  // Shared by the whole suite, including its request counters. A test that counts requests must
  // therefore compare with the number before it.
  let services: Awaited<ReturnType<typeof serveWorld>>;
  let order: Omit<TimestampOptions, 'level'>;

  beforeAll(async () => {
    services = await serveWorld(world);
    order = {
      timeStampService: { url: services.stampUrl },
      ocspService: { url: services.ocspUrl },
    };
  });
  // Many tests leave a provider with other CRLs behind, so the lists of the world are put back
  // before the next one.
  beforeEach(() => know(world.revocationLists));
  afterAll(() => services.close());
  // `serve` and `serveBytes` give a test only a URL and nothing to close, so their servers are
  // closed here. A world that a test starts for itself is closed in that test.
  afterAll(closeServers);

  const KINDS: readonly StampKind[] = ['content', 'signature', 'evidence', 'archive'];
  // Returns one object per signer with the states of its stamps by kind. A kind without stamps
  // gives an empty list, so a stamp too many fails a comparison just as a missing one does. The
  // contract is passed along because a detached signature does not contain it.
  const checkStamps = (signedData: SignedData) =>
    signedData.signers.map((signer) =>
      Object.fromEntries(
        KINDS.map((kind) => [
          kind,
          stampsOf(signer, kind).map(
            (token) => checkStamp({ signedData, signer, kind, token, content: contract }).state,
          ),
        ]),
      ),
    );

  it.each(['T', 'XLT1', 'A'] as const)('signs on the level %s', async (level) => {
    for (const detached of [false, true]) {
      const request = { ...identity(world.ivan), content: contract, detached };
      const signed = await signWithStamps(request, { ...order, level });
      // The checks run on what was read back from the file, not on the object in memory, so they
      // cover the encoding and the parser too.
      const path = testFile('ours.sig', encodeSignedData(signed, 'DER'));
      const read = readSignedData(path);
      expect(read.signers.map(cadesLevel)).toEqual([level]);
      // Each level keeps the stamps of the one below: T has the signature stamp, XLT1 adds the one
      // over the evidence, A the archive stamp.
      expect(checkStamps(read)).toEqual([
        {
          content: [],
          signature: ['valid'],
          evidence: level === 'T' ? [] : ['valid'],
          archive: level === 'A' ? ['valid'] : [],
        },
      ]);
      const content = detached ? ['-content', 'contract'] : [];
      // `-cades` makes openssl check the signing certificate attribute as well, and `-binary`
      // keeps it from converting line ends in the content. A failed check is expected to throw
      // here, as the output is not looked at.
      openssl([
        'cms',
        '-verify',
        '-cades',
        '-binary',
        '-inform',
        'DER',
        '-in',
        'ours.sig',
        '-CAfile',
        world.chainFile,
        ...content,
      ]);
      if (level !== 'T') expect(evidenceOf(read.signers[0]!).ocspResponses.length).toBe(1);
      // The stamp over the evidence is what lifts a signature from T to XLT1. Without it an XLT1
      // signature counts as T again, although its OCSP response is still there, while the archive
      // stamp alone is enough for A.
      const isKept = ({ oid }: { readonly oid: string }) => oid !== AttributeOid.evidenceTimeStamp;
      const unsignedAttributes = read.signers[0]!.unsignedAttributes.filter(isKept);
      expect(cadesLevel({ ...read.signers[0]!, unsignedAttributes })).toBe(level === 'A' ? 'A' : 'T');
    }
  });

  it('carries an answer, lists and stamps that openssl accepts', async () => {
    const request = { ...identity(world.ivan), content: contract };
    const [signer] = (await signWithStamps(request, { ...order, level: 'XLT1' })).signers;
    const { ocspResponses, revocationLists } = evidenceOf(signer!);
    // The signature stores only the basic response, but `-respin` expects the whole OCSPResponse.
    // The two lines rebuild its shell: status 0 for success, then under [0] the identifier of the
    // basic type and the response as an octet string.
    const basic = derSequence(derOid('1.3.6.1.5.5.7.48.1.1'), derOctets(ocspResponses[0]!));
    const response = derSequence(der(Tag.enumerated, Uint8Array.of(0)), der(constructedContextTag(0), basic));
    const trusted = ['-CAfile', world.chainFile];
    const whom = ['-issuer', world.issuer.certificateFile, '-cert', world.ivan.certificateFile];
    // The answer was given to an earlier request, so openssl must not put a nonce into its own,
    // which the answer could not match.
    const told = openssl(['ocsp', '-no_nonce', '-respin', testFile('answer', response), ...whom, ...trusted]);
    expect(told.toString()).toContain(': good');
    // By the CA above the issuer, and by the CA of the time-stamp service.
    expect(revocationLists).toHaveLength(2);
    for (const list of revocationLists) {
      const { errors } = tryOpenssl(['crl', '-inform', 'DER', '-noout', ...trusted], { input: list });
      // openssl reports the check of a CRL on its error output, even when it succeeds.
      expect(errors).toContain('verify OK');
    }
    // The bytes that each stamp must cover. The digest is computed here and handed to openssl, so
    // a stamp over anything else fails even if the token itself is correctly signed.
    const stamped = { signature: signer!.signature, evidence: evidenceBytes(signer!) };
    for (const kind of ['signature', 'evidence'] as const) {
      const token = testFile('token', stampsOf(signer!, kind)[0]!);
      const digest = toHex(hashBytes('zode256', stamped[kind]));
      openssl(['ts', '-verify', '-token_in', '-in', token, '-digest', digest, ...trusted]);
    }
  });

  it('takes no answer for evidence that proves nothing: the certificate is revoked, or the service does not know it', async () => {
    const revoked = { ...identity(world.revoked), content: contract };
    await expect(signWithStamps(revoked, { ...order, level: 'XLT1' })).rejects.toThrow(
      '«Отозванный» отозван',
    );

    // Answers with an index of its own in which the signer is not listed. The response is properly
    // signed, but its status is `unknown`, and that must not pass for `good`.
    const answerOcsp = (request: Uint8Array, responder: Holder) =>
      world.issuer.answerOcsp(request, responder, ['-index', testFile('nobody.txt', ''), '-ndays', '7']);
    // The replaced issuer has just this one method, so the cast holds only as long as `serveWorld`
    // uses nothing else of it.
    const { ocspUrl, close } = await serveWorld({ ...world, issuer: { answerOcsp } as TestAuthority });
    const request = { ...identity(world.ivan), content: contract, detached: false };
    const signing = signWithStamps(request, { ...order, ocspService: { url: ocspUrl }, level: 'XLT1' });
    await expect(signing).rejects.toThrow('Служба OCSP не знает сертификат «Иванов Иван»');
    await close();
  });

  it('asks no OCSP service about a certificate that is not valid anyway, and says why', async () => {
    // This authority is not passed to `know`, so the chain of its certificate cannot be completed.
    const stranger = new TestAuthority({ subject: '/CN=Чужой УЦ' });
    const before = services.requests.ocsp;
    for (const [holder, reason] of [
      [world.expired, 'Срок действия сертификата «Просроченный» истёк'],
      [stranger.issue({ subject: '/CN=Чужой' }), 'Не найден сертификат издателя «Чужой УЦ»'],
    ] as const) {
      const signing = signWithStamps({ ...identity(holder), content: contract }, { ...order, level: 'XLT1' });
      await expect(signing).rejects.toThrow(reason);
    }
    expect(services.requests.ocsp).toBe(before);
  });

  it('stops waiting for an OCSP service when its user stops it', async () => {
    const stop = new AbortController();
    // Stopping from inside the handler makes sure that the request has already arrived and the
    // signing is waiting for an answer. A timer could fire before or after that moment.
    const url = await serveBytes(() => stop.abort(new Error('Операция отменена')));
    const signing = signWithStamps(
      { ...identity(world.ivan), content: contract },
      { ...order, ocspService: { url }, signal: stop.signal, level: 'XLT1' },
    );
    await expect(signing).rejects.toThrow('Операция отменена');
  });

  it('makes no lasting signature with a stamp service that is revoked', async () => {
    const stampService = world.issuer.issue({ subject: '/CN=Штампы', extensions: STAMP_SERVICE });
    const { stampUrl, close } = await serveWorld({ ...world, stampService });
    // The stamp service goes on issuing stamps as if nothing had happened. That it is revoked can
    // be learned only from this list.
    know([world.issuer.revocationListWith(stampService, []), ...world.revocationLists]);
    const signing = signWithStamps(
      { ...identity(world.ivan), content: contract },
      {
        ...order,
        timeStampService: { url: stampUrl },
        level: 'XLT1',
      },
    );
    await expect(signing).rejects.toThrow('Сертификат «Штампы» отозван');
    await close();
  });

  it('waits once for a silent service that was chosen and that the certificate names, too', async () => {
    let asked = 0;
    const url = await serveBytes(() => void asked++);
    // The certificate names the same address that is also chosen as `ocspService`. Asking both in
    // turn would wait for the time limit twice, which the counter would show as 2.
    const extensions = [...PERSON, `authorityInfoAccess = OCSP;URI:${url}`];
    const request = {
      ...identity(world.issuer.issue({ subject: '/CN=Пётр', extensions })),
      content: contract,
    };
    const ocspService = { url, timeoutMs: 200 };
    const signing = signWithStamps(request, { ...order, ocspService, level: 'XLT1' });
    await expect(signing).rejects.toMatchObject({ failure: 'silence' });
    expect(asked).toBe(1);
  });

  it('waits for a silent service with the first file only, where there is another or the signature can do without', async () => {
    let asked = 0;
    const ocspService = { url: await serveBytes(() => void asked++), timeoutMs: 200 };
    // A second way to the silent server: besides being the chosen OCSP service, it is where the
    // certificate of the stamp service says its CRL is.
    const list = `crlDistributionPoints = URI:${ocspService.url}`;
    const stampService = world.issuer.issue({ subject: '/CN=TSA', extensions: [...STAMP_SERVICE, list] });
    const { stampUrl, close } = await serveWorld({ ...world, stampService });
    const extensions = [...PERSON, `authorityInfoAccess = OCSP;URI:${services.ocspUrl}`];
    const person = identity(world.issuer.issue({ subject: '/CN=Пётр', extensions }));
    // Leaves out the first list, that of the issuer. With it at hand there would be no need to
    // look for revocation data on the network.
    know(world.revocationLists.slice(1));
    const timeStampService = { url: stampUrl };
    // Both signatures must succeed, because the person's certificate names an OCSP service that
    // answers. One request in total means that the silence met in the first round is remembered in
    // the second.
    for (const _ of [1, 2]) {
      await signWithStamps(
        { ...person, content: contract },
        { ...order, timeStampService, ocspService, level: 'XLT1' },
      );
    }
    await close();
    expect(asked).toBe(1);
  });

  it('waits for nobody who has just answered and can be done without', async () => {
    // Holds the list for a single download. `pop` empties the array, and every later request finds
    // its connection cut.
    const answers = [world.revocationLists[0]];
    const list = await serve(({ socket }, response) => {
      const answer = answers.pop();
      if (answer) response.end(answer);
      else socket.destroy();
    });
    const extensions = [...STAMP_SERVICE, `crlDistributionPoints = URI:${list}`];
    const stampService = world.issuer.issue({ subject: '/CN=TSA', extensions });
    const { stampUrl, close } = await serveWorld({ ...world, stampService });
    let isThere = true;
    const first = await serve((request, response) => {
      if (!isThere) request.socket.destroy();
      else
        void buffer(request).then((query) =>
          response.end(world.issuer.answerOcsp(query, world.ocspResponder)),
        );
    });
    const both = `authorityInfoAccess = OCSP;URI:${first},OCSP;URI:${services.ocspUrl}`;
    const person = identity(world.issuer.issue({ subject: '/CN=Пётр', extensions: [...PERSON, both] }));
    know(world.revocationLists.slice(1));
    const timeStampService = { url: stampUrl };
    // In the first round both the list and the first OCSP service are there. In the second both
    // cut the connection, and signing must still succeed with what it has and with the second OCSP
    // service in the certificate.
    for (const _ of [1, 2]) {
      await signWithStamps(
        { ...person, content: contract },
        { ...order, ocspService: undefined, timeStampService, level: 'XLT1' },
      );
      isThere = false;
    }
    await close();
    // Proves that the list was really fetched, without which the second round would show nothing
    // about it.
    expect(answers).toEqual([]);
  });

  it('carries no large list where an OCSP service answers in its place', async () => {
    const extensions = [...STAMP_SERVICE, `authorityInfoAccess = OCSP;URI:${services.ocspUrl}`];
    const stampService = world.issuer.issue({ subject: '/CN=TSA', extensions });
    const { stampUrl, close } = await serveWorld({ ...world, stampService });
    // Each entry takes at least 23 bytes: 6 for the serial number, 15 for the time and 2 for the
    // sequence around them. The list is thus over 230,000 bytes long, and a signature below the
    // limit of 30,000 cannot contain it.
    const large = buildRevocationList({
      issuer: parseCertificate(world.issuer.certificate).subject,
      thisUpdate: new Date(),
      nextUpdate: new Date(Date.now() + 86_400_000),
      number: 1,
      revoked: Array.from({ length: 10_000 }, (_, i) => ({ serial: BigInt(10 ** 9 + i), time: new Date() })),
      signer: parsePkcs8(world.issuer.key),
    });
    know([large, world.revocationLists[1]!]);
    const timeStampService = { url: stampUrl };
    const request = { ...identity(world.ivan), content: contract };
    const signed = await signWithStamps(request, {
      ...order,
      timeStampService,
      level: 'XLT1',
    });
    await close();
    expect(encodeSignedData(signed, 'DER').length).toBeLessThan(30_000);
  });

  it('says who is silent where nobody else tells about an authority', async () => {
    const url = await serveBytes(() => undefined);
    const extensions = [...AUTHORITY, `crlDistributionPoints = URI:${url}`];
    const middle = new TestAuthority({ subject: '/CN=Филиал', extensions }, world.issuer);
    const answering = await serveWorld({ ...world, issuer: middle, ocspResponder: middle });
    const service = `authorityInfoAccess = OCSP;URI:${answering.ocspUrl}`;
    const person = identity(middle.issue({ subject: '/CN=Пётр', extensions: [...PERSON, service] }));
    // Without the issuer's list, the silent address in the certificate of `middle` is the only
    // source about that authority. The person is covered by the answering service, so the message
    // must be about `middle`.
    know(world.revocationLists.slice(1), middle);
    const signing = signWithStamps(
      { ...person, content: contract },
      { ...order, ocspService: undefined, level: 'XLT1' },
    );
    const message = `Неизвестно, отозван ли сертификат «Филиал»: нет ответа от ${new URL(url).host}`;
    await expect(signing).rejects.toThrow(message);
    await answering.close();
  });

  it('believes a list that suspends the signer or his authority rather than an older answer that clears them', async () => {
    const parent = new TestAuthority({ subject: '/CN=Головной УЦ' });
    const above = await serveWorld({ ...world, issuer: parent, ocspResponder: parent });
    const extensions = [...AUTHORITY, `authorityInfoAccess = OCSP;URI:${above.ocspUrl}`];
    const middle = new TestAuthority({ subject: '/CN=Филиал', extensions }, parent);
    const answering = await serveWorld({ ...world, issuer: middle, ocspResponder: middle });
    const person = identity(middle.issue({ subject: '/CN=Пётр' }));
    const at = (minutes: number) => new Date(Date.now() + minutes * 60_000);
    // Signs while a CRL of `authority`, issued `minutes` from now, suspends the given certificate.
    // Reason 6 is certificateHold, which can be lifted, so a newer answer of `good` may outweigh
    // it. The suspension began 40 minutes ago, before either of the lists used below.
    const signWhen = (minutes: number, authority: TestAuthority, { serial }: typeof person.certificate) => {
      const list = buildRevocationList({
        issuer: parseCertificate(authority.certificate).subject,
        thisUpdate: at(minutes),
        nextUpdate: at(60),
        number: 1,
        revoked: [{ serial: BigInt(`0x${serial}`), time: at(-40), reason: 6 }],
        signer: parsePkcs8(authority.key),
      });
      know([list, ...world.revocationLists], parent, middle);
      return signWithStamps(
        { ...person, content: contract },
        {
          ...order,
          ocspService: { url: answering.ocspUrl },
          level: 'XLT1',
        },
      );
    };
    // First the authority of the signer is suspended by its parent, then the signer by his
    // authority.
    for (const [authority, suspended] of [
      [parent, parseCertificate(middle.certificate)],
      [middle, person.certificate],
    ] as const) {
      // The OCSP response is made during signing, so a list has to be dated a minute ahead to be
      // newer than it.
      await expect(signWhen(1, authority, suspended)).rejects.toThrow('отозван');
      // This CRL is older than the OCSP response, so the suspension counts as ended.
      expect(cadesLevel((await signWhen(-30, authority, suspended)).signers[0]!)).toBe('XLT1');
    }
    await Promise.all([above.close(), answering.close()]);
  });

  it('makes no signature that is never valid: by the clock of the stamp service its certificate is not in force', async () => {
    const tomorrow = new Date(Date.now() + 86_400_000);
    const lastYear = new Date(Date.now() - 365 * 86_400_000);
    const signWith = (subject: string, times: { readonly notBefore: Date; readonly notAfter?: Date }) => {
      // The certificate is issued before the clock is changed, so only the signing sees the wrong
      // date.
      const request = { ...identity(world.issuer.issue({ subject, ...times })), content: contract };
      // Without `useFakeTimers` this replaces the date alone, and timers keep running for the
      // requests. `finally` restores the date even when signing fails, or else later tests would
      // run a day ahead.
      vi.setSystemTime(tomorrow);
      return signWithStamps(request, { ...order, level: 'T' }).finally(() => vi.useRealTimers());
    };
    // The certificate is new, and the clock of the time-stamp service is a day slow.
    const notBefore = new Date(Date.now() + 3_600_000);
    // The certificate starts in an hour. By the local clock, a day ahead, it has been in force for
    // 23 hours, but the stamp would bear a time before its start.
    await expect(signWith('/CN=Новый', { notBefore })).rejects.toThrow('Часы службы штампов времени');
    // The user already knows that this certificate has expired.
    const expired = await signWith('/CN=Старый', {
      notBefore: lastYear,
      notAfter: new Date(Date.now() - 1000),
    });
    // The same kind of certificate is refused on the level XLT1 in an earlier test, whereas T goes
    // through.
    expect(expired.signers.map(cadesLevel)).toEqual(['T']);
  });

  it('stamps content and signature of a plain signature when asked', async () => {
    const request = { ...identity(world.anna512), content: contract, detached: true };
    const signed = await signWithStamps(request, {
      ...order,
      level: 'BES',
      stampContent: true,
      stampSignature: true,
    });
    expect(checkStamps(signed)).toEqual([
      { content: ['valid'], signature: ['valid'], evidence: [], archive: [] },
    ]);
  });

  it('refuses a stamp that was made for another signature, content or evidence', async () => {
    const request = { ...identity(world.ivan), content: contract };
    const signedData = await signWithStamps(request, { ...order, level: 'A', stampContent: true });
    const signer = signedData.signers[0]!;
    // Holds a token against the signature it was made for, or against the one given as `of`.
    const stampAs = (kind: StampKind, token: Uint8Array, of = { signedData, signer }) =>
      checkStamp({ ...of, kind, token });
    const refused = { state: 'invalid', reason: 'otherData' };

    // Same key and same contract, but a new signature: `signDigest` uses a fresh random nonce, so
    // the signature value differs and the stamps of the first one do not fit.
    const other = sign(request);
    for (const kind of KINDS) {
      const [token] = stampsOf(signer, kind);
      expect(stampAs(kind, token!).state).toBe('valid');
      // A content stamp would rightly fit `other`, as both sign the same contract. For this kind
      // the content is exchanged too, and the token serves as convenient other bytes.
      const changed =
        kind === 'content' ? { ...other, content: { kind: 'bytes', bytes: token! } as const } : other;
      expect(stampAs(kind, token!, { signedData: changed, signer: other.signers[0]! })).toEqual(refused);
    }

    // Without the revocation data that the archive time stamp covers
    const unsignedAttributes = signer.unsignedAttributes.filter(
      ({ oid }) => oid !== AttributeOid.revocationValues,
    );
    const without = withUnsigned({ ...signer, unsignedAttributes });
    const [archive] = stampsOf(signer, 'archive');
    expect(stampAs('archive', archive!, { signedData, signer: without })).toEqual(refused);
  });

  it('accepts the older archive stamp, also beside a signer who came later', async () => {
    const request = { ...identity(world.ivan), content: contract };
    const signed = await signWithStamps(request, { ...order, level: 'T' });
    const file = encodeSignedData(signed, 'DER');
    // The older time stamp covers one continuous part of the file: from the content type to the certificates.
    const from = Buffer.from(file).indexOf(derOid(DATA)) - 2;
    // Above, `from` steps back over the tag and length of the sequence around the identifier.
    // These are two bytes only while the contents stay below 128 bytes, so the contract must
    // remain short.
    const to = Buffer.from(file).indexOf(signed.certificateField) + signed.certificateField.length;
    const signer = signed.signers[0]!;
    // The signer is hashed without its own tag and length, because the length grows once the
    // archive stamp is added to its attributes.
    const digest = hashBytes('zode512', file.subarray(from, to), readBer(signer.raw).body);
    const stamp = await requestTimeStamp({ service: order.timeStampService, hash: 'zode512', digest });
    const stamped = withUnsigned(signer, encodeAttribute(AttributeOid.archiveTimeStampV2, stamp.der));

    const archived = readSignedData(encodeSignedData({ ...signed, signers: [stamped] }, 'DER'));
    // The new signer's certificate is now in the signed data as well, yet the stamp was made over
    // the certificates as they were before. It must stay valid all the same.
    const shared = readSignedData(
      encodeSignedData(sign({ ...identity(world.anna512), signedData: archived }), 'DER'),
    );
    expect(cadesLevel(archived.signers[0]!)).toBe('A');
    for (const signedData of [archived, shared]) {
      expect(checkStamps(signedData)[0]).toMatchObject({ signature: ['valid'], archive: ['valid'] });
    }
    // Relies on the first signer keeping index 0 and the new one coming after it.
    const newcomer = shared.signers[1]!;
    const certificate = findSignerCertificate(shared, newcomer)!;
    expect(verifySigner({ signedData: shared, signer: newcomer, certificate })).toEqual({ state: 'valid' });
  });
});
