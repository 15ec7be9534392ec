/*
 * Checks how OCSP answers are read, judged and fetched, using answers that openssl gives about
 * certificates of one test world. `answerOf` builds a request, lets the issuer answer it and
 * parses the result; `check` passes that to `checkOcspAnswer` and reduces the verdict to one word.
 * Later tests hand answers to `validateChain` and `requestOcsp`, once over HTTP and otherwise with
 * a `send` that returns fixed bytes. The tests share `issuer`, so the one that revokes does so
 * only to holders it has just issued.
 */
import { describe, expect, it } from 'vitest';
import { fromHex } from '../bytes';
import { parsePkcs8, publicKeyOfPrivate } from '../keys/privateKey';
import { AUTHORITY, PERSON, TestAuthority, serveWorld, testWorld, type Holder } from '../test/openssl';
import { buildCertificate, parseCertificate, type CertificateData } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import { validateChain } from './chain';
import {
  buildOcspRequest,
  checkOcspAnswer,
  findResponder,
  parseOcspResponse,
  requestOcsp,
  type OcspAnswer,
  type OcspCheck,
  type OcspVerdict,
} from './ocsp';

const DAY_MS = 86_400_000;
const world = testWorld();
const { root, issuer } = world;
const read = ({ certificate }: Pick<Holder, 'certificate'>): CertificateData => parseCertificate(certificate);
const [ivan, revoked] = [read(world.ivan), read(world.revoked)];

interface Exchange {
  readonly about?: CertificateData;
  readonly responder?: Holder;
  readonly options?: readonly string[];
  readonly nonce?: Uint8Array;
}

/** Returns an OCSP answer from openssl about a certificate of the issuer. */
function answerOf({
  about = ivan,
  responder = world.ocspResponder,
  options,
  nonce,
}: Exchange = {}): OcspAnswer {
  const request = buildOcspRequest({ certificate: about, issuer: read(issuer), nonce });
  // `answer` is set only for status 0, so a refusal by the responder makes the calling test fail
  // with an error.
  return parseOcspResponse(issuer.answerOcsp(request, responder, options)).answer!;
}

/**
 * Returns the refusal reason or else the state. Without `now` in `more`, the check takes `time`
 * for it, so moving `time` alone also moves the clock.
 */
const check = (answer: OcspAnswer, more: Partial<OcspCheck> = {}): string => {
  const verdict: OcspVerdict = checkOcspAnswer({
    answer,
    certificate: ivan,
    issuer: read(issuer),
    time: new Date(Date.now() + 1000),
    ...more,
  });
  return verdict.state === 'refused' ? verdict.reason : verdict.state;
};

const responder = (extensions: readonly string[], by: TestAuthority = issuer): Holder =>
  by.issue({ subject: '/CN=Responder', extensions: ['keyUsage = digitalSignature', ...extensions] });

describe('OCSP answers', () => {
  it('tell good, revoked and unknown certificates apart', () => {
    expect(check(answerOf())).toBe('good');
    const answer = answerOf({ about: revoked });
    expect(check(answer, { certificate: revoked })).toBe('revoked');
    expect(answer.entries[0]).toMatchObject({ reason: 1, revokedAt: expect.any(Date) as Date });
    const beforeIt = new Date(answer.entries[0]!.revokedAt!.getTime() - 1000);
    // One second before its revocation the certificate was still good. `now` must be given here,
    // or it would follow `time` and the question would not be about the past.
    expect(check(answer, { certificate: revoked, time: beforeIt, now: new Date() })).toBe('good');

    const key = parsePkcs8(world.ivan.key);
    // Signed directly with the issuer's key instead of through `issuer.issue`, so the authority
    // has no record of serial 77.
    const neverIssued = parseCertificate(
      buildCertificate({
        ...{ issuer: ivan.issuer, subject: ivan.subject, notBefore: ivan.notBefore, notAfter: ivan.notAfter },
        serial: 77n,
        publicKey: publicKeyOfPrivate(key),
        signer: parsePkcs8(issuer.key),
      }),
    );
    expect(check(answerOf({ about: neverIssued }), { certificate: neverIssued })).toBe('unknown');
  });

  it.each<[string, () => Holder, string]>([
    ['the issuer itself', () => issuer, 'good'],
    ['somebody whom the issuer authorised', () => responder(['extendedKeyUsage = OCSPSigning']), 'good'],
    ['a person', () => world.ivan, 'responderNotEntitled'],
    [
      'a responder of another authority',
      () => responder(['extendedKeyUsage = OCSPSigning'], root),
      'responderNotEntitled',
    ],
    [
      'a home-made authority with the same name',
      () => new TestAuthority({ subject: '/CN=Выпускающий УЦ/O=Проверка/C=RU' }),
      'responderNotEntitled',
    ],
    [
      'a responder with an unknown demand',
      () => responder(['extendedKeyUsage = OCSPSigning', '1.2.3.4 = critical, ASN1:NULL']),
      'responderNotEntitled',
    ],
    [
      'a responder whose certificate has run out',
      () =>
        issuer.issue({
          subject: '/CN=Old responder',
          extensions: ['extendedKeyUsage = OCSPSigning'],
          notBefore: new Date(Date.now() - 9 * DAY_MS),
          notAfter: new Date(Date.now() - DAY_MS),
        }),
      'responderExpired',
    ],
  ])('count by who gives them: %s', (_, make, verdict) => {
    // Each answer carries a valid signature of its own responder, so the refusals come from the
    // later rules. A namesake of the issuer is refused because its key differs and the issuer has
    // not signed its certificate. The expired responder passes the entitlement rules first, then
    // fails because `producedAt` is after its `notAfter`.
    expect(check(answerOf({ responder: make() }))).toBe(verdict);
  });

  it('do not count from a revoked responder, unless its certificate is not to be looked up', () => {
    // Both responders are revoked before the list is made, so `noCheck` alone accounts for the
    // different verdicts.
    const [plain, exempt] = [[], ['noCheck = critical, ignored']].map((more) => {
      const holder = responder(['extendedKeyUsage = OCSPSigning', ...more]);
      issuer.revoke(holder);
      return answerOf({ responder: holder });
    });
    const time = new Date(Date.now() + 2000);
    const revocationLists = [parseRevocationList(issuer.revocationList())];
    // The responder's status is asked for `producedAt`, which may fall in the same second as the
    // revocation. Moving it two seconds on puts it clearly afterwards. The signature still
    // verifies, as it covers `tbs` and not this parsed field.
    const later = { ...plain!, producedAt: time };
    expect(check(later, { revocationLists, time })).toBe('responderRevoked');
    expect(check({ ...exempt!, producedAt: time }, { revocationLists, time })).toBe('good');
  });

  it('do not count for another certificate, too late, too early or to another question', () => {
    const nonce = fromHex('00112233445566778899aabbccddeeff');
    const answer = answerOf({ nonce });
    const inDays = (days: number) => ({ time: new Date(Date.now() + days * DAY_MS) });
    expect(check(answer, { certificate: read(world.anna512) })).toBe('otherCertificate');
    // The root's key has another hash than the one in the entry, so the entry does not match
    // although the serial number does.
    expect(check(answer, { issuer: read(root) })).toBe('otherCertificate');
    expect(check(answer, inDays(6))).toBe('good');
    expect(check(answer, inDays(8))).toBe('stale');
    expect(check(answer, inDays(-1))).toBe('notYetValid');
    // Without options the answer has no `nextUpdate` and counts for 24 hours from `thisUpdate`:
    // half a day later it is current, two days later stale.
    expect(check(answerOf({ options: [] }), inDays(0.5))).toBe('good');
    expect(check(answerOf({ options: [] }), inDays(2))).toBe('stale');
    expect(check(answer, { nonce })).toBe('good');
    expect(check(answer, { nonce: fromHex('ff') })).toBe('wrongNonce');
    // A revocation counts at once and for good, even if the computer's clock is wrong.
    for (const days of [-1, 30]) {
      // At -1 day the entry lies in the future, at 30 days it is long out of date. Neither matters
      // for a revoked entry whose reason is not `ON_HOLD`.
      expect(check(answerOf({ about: revoked }), { certificate: revoked, ...inDays(days) })).toBe('revoked');
    }
  });

  it('do not count when one signed byte is changed', () => {
    const { der, tbs } = answerOf();
    // Works only while `tbs` is a view into the same buffer as `der`; with a copy the offsets
    // would have nothing to do with each other.
    const start = tbs.byteOffset - der.byteOffset;
    for (let at = start; at < start + tbs.length; at++) {
      const changed = Uint8Array.from(der);
      changed[at]! ^= 1;
      let verdict = 'unreadable';
      try {
        verdict = check(parseOcspResponse(changed).answer!);
      } catch {
        // The parser has refused it.
      }
      // Any refusal will do, since a changed byte may also hit the serial number or the
      // responder's name. The anchors matter: without them `unknownCriticalExtension` would be
      // taken for `unknown`.
      expect(verdict, `byte ${at}`).not.toMatch(/^(good|revoked|unknown)$/);
    }
  });

  it('without the certificate of the responder need it from elsewhere', () => {
    // The answer names its responder by key hash and encloses no certificate. The issuer, which is
    // also tried, does not match, so only `certificates` can supply the responder.
    const answer = answerOf({ options: ['-resp_no_certs', '-resp_key_id'] });
    const certificates = [ivan, read(world.ocspResponder)];
    expect(check(answer)).toBe('responderNotFound');
    expect(check(answer, { certificates })).toBe('good');
    expect(findResponder(answer, certificates)?.subjectFriendlyName).toBe('OCSP');
  });

  it('stand in for revocation lists in a chain', () => {
    // The first answer lacks the responder's certificate, which is therefore passed among the
    // intermediates. No answer is about `anna512`, and the remaining lists do not settle her
    // status either, hence `revocationUnknown`.
    const answers = [answerOf({ options: ['-resp_no_certs'] }), answerOf({ about: revoked })];
    const ask = (certificate: CertificateData) =>
      validateChain({
        certificate,
        intermediates: [issuer, world.ocspResponder].map(read),
        roots: [read(root)],
        ocspResponses: answers,
        revocationLists: world.revocationLists.slice(1).map(parseRevocationList),
        time: new Date(Date.now() + 1000),
      });
    expect(ask(ivan).state).toBe('valid');
    expect(ask(revoked)).toMatchObject({ state: 'invalid', reason: 'revoked' });
    expect(ask(read(world.anna512))).toMatchObject({ state: 'invalid', reason: 'revocationUnknown' });
  });
});

describe('OCSP requests', () => {
  it('go to the address of the certificate and bring a checked answer', async () => {
    const server = await serveWorld(world);
    try {
      // The server has to run before the certificate is issued, because its address becomes part
      // of the certificate.
      const extensions = [...PERSON, `authorityInfoAccess = OCSP;URI:${server.ocspUrl}`];
      const certificate = read(issuer.issue({ subject: '/CN=Anna', extensions }));
      const { verdict, answer } = await requestOcsp({ certificate, issuer: read(issuer), now: new Date() });
      expect(verdict.state).toBe('good');
      // `answer.der` is the bare BasicOCSPResponse, without the outer status. Stored evidence has
      // this form, so the parser must accept it too.
      expect(parseOcspResponse(answer.der).answer?.producedAt).toEqual(answer.producedAt);
    } finally {
      await server.close();
    }
  });

  it.each<[string, () => Uint8Array, RegExp]>([
    ['a refusal', () => fromHex('30030a0106'), /не отвечает за этот сертификат/],
    ['an old answer', () => answerOf({ nonce: fromHex('0011') }).der, /на другой запрос/],
    ['an answer about somebody else', () => answerOf({ about: revoked }).der, /о другом сертификате/],
    [
      'the login page of a network',
      () => Buffer.from('<html>'),
      /^Ответ службы OCSP ocsp\.invalid не читается$/,
    ],
  ])('fail with %s', async (_, answer, message) => {
    // Replaces the network, so the host in `service` is only used for the message. The two-byte
    // nonce of the old answer can never equal the 16 random bytes that `requestOcsp` sends.
    const send = () => Promise.resolve(answer());
    const request = requestOcsp({
      ...{ certificate: ivan, issuer: read(issuer), now: new Date(), send },
      service: { url: 'http://ocsp.invalid' },
    });
    await expect(request).rejects.toThrow(message);
  });

  it('need an address', async () => {
    // With neither `service` nor an address in the certificate the loop over services does not
    // run, and the error prepared before it is thrown.
    const certificate = read(issuer.issue({ subject: '/CN=No address', extensions: AUTHORITY }));
    await expect(requestOcsp({ certificate, issuer: read(issuer), now: new Date() })).rejects.toThrow(
      /не указана служба OCSP/,
    );
  });
});
