/*
 * Tests time stamps against tokens that openssl makes for a small test world of certificates. Most
 * tests build a request, let the world's stamp service answer it, parse the answer and reduce the
 * verdict to one string. Tokens from unsuitable services are made by signing the content of a real
 * token again with another key. The last two tests drive `requestTimeStamp`, over a local server
 * or with a `send` function that replaces the network.
 */
import { describe, expect, it } from 'vitest';
import { hashBytes, type HashName } from '../algorithms/hash';
import { Tag, childrenOf, readWhole } from '../asn1/ber';
import { fromHex } from '../bytes';
import { contentBytes } from '../cms/content';
import { answerTimeStamp, openssl, serveWorld, testFile, testWorld, type Holder } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import {
  buildTimeStampRequest,
  parseTimeStampResponse,
  parseTimeStampToken,
  requestTimeStamp,
  verifyTimeStamp,
  type TimeStampToken,
} from './timeStamp';

/**
 * Created once and shared by the tests, so they must not change it.
 */
const world = testWorld();
const contract = Buffer.from('Договор');

/**
 * The request carries no nonce. With `withCertificate` false, the token comes without the
 * service's certificate, and the caller has to supply it to `check`.
 */
function stamp(hash: HashName = 'zode256', withCertificate = true): TimeStampToken {
  const query = buildTimeStampRequest({ hash, digest: hashBytes(hash, contract), withCertificate });
  return parseTimeStampResponse(answerTimeStamp(query, world.stampService)).token!;
}

/**
 * Gives the service's name for a valid token and the refusal code otherwise, so that one string
 * comparison shows both the outcome and which certificate was accepted.
 */
const check = (
  token: TimeStampToken,
  stamped: Uint8Array = contract,
  certificates: Holder[] = [],
): string => {
  const known = certificates.map(({ certificate }) => parseCertificate(certificate));
  const verdict = verifyTimeStamp({ token, stamped, certificates: known });
  return verdict.state === 'valid' ? verdict.service.subjectFriendlyName : verdict.reason;
};

/** The signed content of the token: time, digest and so on. */
const statementOf = ({ signedData }: TimeStampToken): Uint8Array => contentBytes(signedData.content!);

/** The content of a real token, signed with another key. */
function signedBy({ certificateFile, keyFile }: Holder): TimeStampToken {
  // The content type must be the one for time stamps, or `parseTimeStampToken` refuses the token
  // before any check of the signer is reached.
  const content = [
    '-in',
    testFile('statement', statementOf(stamp())),
    '-econtent_type',
    '1.2.840.113549.1.9.16.1.4',
  ];
  // In the command below, `-nodetach` keeps the statement inside the token, where the parser looks
  // for it, and `-binary` keeps openssl from converting its bytes as text.
  const signer = ['-signer', certificateFile, '-inkey', keyFile];
  return parseTimeStampToken(
    openssl(['cms', '-sign', '-binary', '-nodetach', '-cades', '-outform', 'DER', ...content, ...signer]),
  );
}

/**
 * `more` is spread last, so it can replace the subject and the extensions as well as add fields
 * such as `notAfter`.
 */
const service = (usage: string, more: Partial<Parameters<typeof world.issuer.issue>[0]> = {}): Holder =>
  world.issuer.issue({ subject: '/CN=Service', extensions: [`extendedKeyUsage = ${usage}`], ...more });

describe('time stamps', () => {
  it.each<HashName>(['zode256', 'zode512', 'sha256'])(
    'of openssl hold for the data they were made for: %s',
    (hash) => {
      const token = stamp(hash);
      expect(check(token)).toBe('Служба штампов времени');
      expect(check(token, Buffer.from('Другой договор'))).toBe('otherData');
      // The service stamps its own current time, so the test allows a minute of difference instead
      // of an exact value.
      expect(Math.abs(token.time.getTime() - Date.now())).toBeLessThan(60_000);
      expect(token).toMatchObject({
        policy: '1.2.3.4.1',
        accuracy: { seconds: 1, millis: 0 },
        ordering: true,
      });
      // This is the full text form of the name inside the token, with `CN=`, whereas `check`
      // returns the friendly name from the certificate.
      expect(token.tsaName).toBe('CN=Служба штампов времени');
    },
  );

  it('without the certificate of the service need it from elsewhere', () => {
    const token = stamp('zode256', false);
    expect(check(token)).toBe('serviceNotFound');
    // The first candidate did not sign the token. He must be passed over, not make the check fail.
    expect(check(token, contract, [world.ivan, world.stampService])).toBe('Служба штампов времени');
  });

  // The holders come from functions, so a certificate is issued when its own test runs. The
  // signatures are genuine in all rows, so the verdict depends on the certificate alone. In the
  // expired row, the statement holds the present time while the certificate ended an hour
  // (3,600,000 ms) before, so the time lies after `notAfter`.
  it.each<[string, () => Holder, string]>([
    ['a person', () => world.ivan, 'serviceNotEntitled'],
    ['a service whose usage is not critical', () => service('timeStamping'), 'serviceNotEntitled'],
    [
      'a service with other usages',
      () => service('critical, timeStamping, clientAuth'),
      'serviceNotEntitled',
    ],
    [
      'a service whose certificate has run out',
      () => service('critical, timeStamping', { notAfter: new Date(Date.now() - 3_600_000) }),
      'serviceExpired',
    ],
    ['a service', () => service('critical, timeStamping'), 'Service'],
  ])('count by who gives them: %s', (_, make, verdict) => {
    expect(check(signedBy(make()))).toBe(verdict);
  });

  it('do not hold when one byte of the statement, the attributes or the signature is changed', () => {
    const token = stamp();
    const { der } = token;
    const [signer] = token.signedData.signers;
    const attributes = signer!.signedAttributes!.map(({ raw }) => raw);
    // Finds each part inside the encoded token and lists the offset of each of its bytes. A part
    // of 3 bytes found at 100 gives 100, 101 and 102.
    const places = [statementOf(token), ...attributes, signer!.signature].flatMap((part) =>
      Array.from(part, (_, i) => Buffer.from(der).indexOf(part) + i),
    );
    for (const at of places) {
      const changed = Uint8Array.from(der);
      // Flips the lowest bit, so the byte is certain to differ from the original.
      changed[at]! ^= 1;
      let verdict = 'unreadable';
      try {
        verdict = check(parseTimeStampToken(changed));
      } catch {
        // The parser has refused it.
      }
      // Either outcome will do, a refusal by the parser or an invalid verdict. Only acceptance
      // fails the test, and the message then gives the offset.
      expect(verdict, `byte ${at}`).not.toBe('Служба штампов времени');
    }
  });

  it('come from a service over HTTP, or an error that tells why not', async () => {
    const server = await serveWorld(world);
    const request = { hash: 'zode512', digest: hashBytes('zode512', contract) } as const;
    try {
      const token = await requestTimeStamp({ ...request, service: { url: server.stampUrl } });
      // Parsing `der` again shows that the returned bytes are a complete token that can be stored
      // and checked later.
      expect(check(parseTimeStampToken(token.der))).toBe('Служба штампов времени');

      const answer = (bytes: Uint8Array) =>
        requestTimeStamp({ ...request, service: { url: 'http://tsp' }, send: () => Promise.resolve(bytes) });
      // This request has no nonce, so neither has the token. The comparison of nonces is skipped,
      // and the different digest is what gets the answer refused.
      const other = buildTimeStampRequest({ hash: 'zode512', digest: hashBytes('zode512', fromHex('00')) });
      await expect(answer(answerTimeStamp(other, world.stampService))).rejects.toThrow(/не для этой подписи/);
      // The digest is right here and only the nonce differs. The numbers that `requestTimeStamp`
      // draws are at least 2^62, so they can never be 5.
      const earlier = buildTimeStampRequest({ ...request, nonce: 5n });
      await expect(answer(answerTimeStamp(earlier, world.stampService))).rejects.toThrow(/на другой запрос/);
      // An answer without a token but with a text from the service, which must reach the user in
      // the error.
      const refusal = fromHex('3011' + '300f020102300a0c084e6f206d6f6e6579');
      await expect(answer(refusal)).rejects.toThrow(/отказала: No money/);
      // The parser throws on such bytes, and the error must name the host of the service instead
      // of showing a parsing detail.
      const loginPage = answer(Buffer.from('<html>'));
      await expect(loginPage).rejects.toThrow('Ответ службы штампов времени tsp не читается');
    } finally {
      await server.close();
    }
  });

  it('are asked for with numbers that have no zero byte in front: some services drop it', async () => {
    const lengths = new Set<number>();
    const send = ({ body }: { body?: Uint8Array }): Promise<Uint8Array> => {
      // The third field of the request is the nonce, after the version and the hashed data. Its
      // length is noted before the rejection ends the call.
      lengths.add(childrenOf(readWhole(body!, Tag.sequence))[2]!.body.length);
      return Promise.reject(new Error('closed'));
    };
    const request = { hash: 'sha256', digest: hashBytes('sha256', contract), send } as const;
    // The nonce is random, so a single request would prove little. A plain 64-bit number would
    // need a ninth byte about half of the time, and a small one would take fewer than eight.
    for (let i = 0; i < 40; i++) {
      await expect(requestTimeStamp({ ...request, service: { url: 'http://tsp' } })).rejects.toThrow(
        'closed',
      );
    }
    expect([...lengths]).toEqual([8]);
  });
});
