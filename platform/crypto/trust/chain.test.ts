/*
 * Checks how certificate chains are built and judged, and how revocation lists change the verdict.
 * Four authorities' worth of shared certificates are issued once at load, through openssl, and
 * later tests read them, so a test that alters one works on a copy. Helpers turn short
 * descriptions into certificates or lists, `validateChain` judges them, and `faultOf` reduces the
 * verdict to one comparable value. The first table also asks openssl for its own verdict. Where a
 * list or certificate needs a shape chosen field by field, it is built and signed in the process
 * instead.
 */
import { generateKeyPairSync } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { contextTag, constructedContextTag } from '../asn1/ber';
import { der, derBits, derBoolean, derInteger, derOctets, derSequence, timeText } from '../asn1/der';
import { fromHex } from '../bytes';
import { parsePkcs8, publicKeyOfPrivate } from '../keys/privateKey';
import { buildRevocationList } from '../test/buildRevocationList';
import {
  AUTHORITY,
  openssl,
  PERSON,
  TestAuthority,
  testFile,
  tryOpenssl,
  type Holder,
} from '../test/openssl';
import { buildCertificate, parseCertificate, type CertificateData } from '../x509/certificate';
import { ExtensionOid, type TypedExtension } from '../x509/extensions';
import { encodeGeneralName } from '../x509/generalNames';
import { encodeName } from '../x509/names';
import { parseRevocationList } from '../x509/revocationList';
import { toPem } from '../x509/pem';
import { buildChain, validateChain, type ChainFault, type ChainQuestion, type ChainResult } from './chain';

const DAY_MS = 86_400_000;
/**
 * Read once, so that dates computed in different tests keep their distance from each other however
 * long issuing the certificates takes.
 */
const NOW = new Date();
/**
 * Takes negative and fractional days: `daysAway(-0.5)` is twelve hours before `NOW`.
 */
const daysAway = (days: number): Date => new Date(NOW.getTime() + days * DAY_MS);

const read = ({ certificate }: Holder): CertificateData => parseCertificate(certificate);
/**
 * Undefined stands for a valid chain, so an expected fault of undefined in the tables below means
 * that the chain must be accepted.
 */
const faultOf = (result: ChainResult): ChainFault | undefined =>
  result.state === 'valid' ? undefined : result.reason;
/**
 * Keeps the order of the links, which runs from the certificate asked about up to the root.
 */
const namesOf = ({ links }: ChainResult): string[] =>
  links.map(({ certificate }) => certificate.subjectFriendlyName);

/**
 * Each authority is signed by the one passed as second argument, so they must be created from the
 * top down. Without that argument an authority signs itself.
 */
const root = new TestAuthority({ subject: '/CN=Root/C=RU', key: 'zode512' });
const middle = new TestAuthority({ subject: '/CN=Middle/C=RU', key: 'zode256tc' }, root);
const issuer = new TestAuthority({ subject: '/CN=Issuer/C=RU', key: 'zode512c' }, middle);
const ivan = issuer.issue({ subject: '/CN=Ivan/C=RU' });

describe('chains', () => {
  interface Case {
    readonly holder: Holder;
    readonly above: readonly Holder[];
    readonly trusted: Holder;
  }
  // The last holder in `above` becomes the trusted root, so at least one must be given. It also
  // stays in `above` and is therefore offered among the intermediates too.
  const chain = (holder: Holder, ...above: Holder[]): Case => ({ holder, above, trusted: above.at(-1)! });

  /** The chain of a person whose CA has these extensions and is directly below the root. */
  function below(
    extensions: readonly string[],
    person: readonly string[] = PERSON,
    subject = '/CN=P/C=RU',
  ): Case {
    const authority = new TestAuthority({ subject: '/CN=Special/C=RU', extensions }, root);
    return chain(authority.issue({ subject, extensions: person }), authority, root);
  }
  // Uses one kind of key at all three levels, so the same algorithm has to verify both the
  // person's certificate and that of the lower authority.
  function sameKeys(key: 'rsa' | 'ec' | 'ed25519' | 'zode2001'): Case {
    const top = new TestAuthority({ subject: '/CN=Top', key });
    const lower = new TestAuthority({ subject: '/CN=Lower', key }, top);
    return chain(lower.issue({ subject: '/CN=Person', key }), lower, top);
  }
  /** A chain that ends in a forged CA named "Root". */
  function homeMade(): Case {
    // Has the subject of the real root but a key of its own. A check that compared roots by name
    // alone would accept it.
    const twin = new TestAuthority({ subject: '/CN=Root/C=RU', key: 'zode512' });
    // The spread sets `trusted` to the twin, and the property after it replaces that with the real
    // root. The order of the two matters.
    return { ...chain(twin.issue({ subject: '/CN=Ivan/C=RU' }), twin), trusted: root };
  }
  function changed(): Case {
    // Copied first because `ivan` is shared with other tests, which need his certificate intact.
    const certificate = Uint8Array.from(ivan.certificate);
    // A certificate ends with its signature, so the ninth byte from the end belongs to the
    // signature value. Flipping one bit there leaves the encoding readable, and the fault is a bad
    // signature instead of a parsing error.
    certificate[certificate.length - 9]! ^= 1;
    return chain({ ...ivan, certificate }, issuer, middle, root);
  }
  const mail = (rule: string): string[] => [...AUTHORITY, `nameConstraints = critical, ${rule}`];
  const lax = [...AUTHORITY, 'nameConstraints = permitted;email:example.ru'];
  const withMail = [...PERSON, 'subjectAltName = email:ivan@mail.example.ru'];
  // `dirName:place` refers to the configuration section `[place]`, so the section and its content
  // must come last. An extension added after them would be read as part of that section.
  const inRussia = [...AUTHORITY, 'nameConstraints = critical, permitted;dirName:place', '[place]', 'C = RU'];

  // Each row holds a function, not a finished case, so its certificates are issued when the row
  // runs. The last element is the expected fault.
  it.each<[string, () => Case, ChainFault | undefined]>([
    ['four certificates with keys of both lengths', () => chain(ivan, issuer, middle, root), undefined],
    ['RSA keys', () => sameKeys('rsa'), undefined],
    ['EC keys', () => sameKeys('ec'), undefined],
    ['Edwards keys', () => sameKeys('ed25519'), undefined],
    ['keys of 2001', () => sameKeys('zode2001'), undefined],
    ['names within the allowed ones', () => below(mail('permitted;email:.example.ru'), withMail), undefined],
    ['a place within the allowed one', () => below(inRussia, PERSON, '/C=RU/CN=P'), undefined],
    ['a home-made root with a trusted name', homeMade, 'untrustedRoot'],
    ['a missing issuer', () => chain(ivan, middle, root), 'issuerNotFound'],
    ['a changed byte', changed, 'badSignature'],
    ['a person who plays authority', () => below(PERSON), 'notAuthority'],
    ['an authority that may not issue', () => below([AUTHORITY[0]!, 'keyUsage = cRLSign']), 'notAuthority'],
    [
      'a name outside the allowed ones',
      () => below(mail('permitted;email:example.ru'), withMail),
      'nameNotAllowed',
    ],
    ['an excluded name', () => below(mail('excluded;email:mail.example.ru'), withMail), 'nameNotAllowed'],
    [
      'a name beside the excluded ones',
      () => below(mail('excluded;email:example.com, excluded;IP:0.0.0.0/0.0.0.0'), withMail),
      undefined,
    ],
    ['limits that are not marked critical', () => below(lax, withMail), 'nameNotAllowed'],
    [
      'a second address in the name',
      () => below(mail('permitted;email:a.ru'), PERSON, '/CN=P/emailAddress=p@a.ru/emailAddress=p@b.ru'),
      'nameNotAllowed',
    ],
    [
      'an address in the name beside an allowed one',
      () => below(mail('permitted;email:.example.ru'), withMail, '/CN=P/emailAddress=p@b.ru'),
      'nameNotAllowed',
    ],
    ['another place than the allowed one', () => below(inRussia, PERSON, '/C=BY/CN=P'), 'nameNotAllowed'],
    [
      'an unknown demand',
      () => below(AUTHORITY, [...PERSON, '1.2.3.4 = critical, ASN1:NULL']),
      'unknownCriticalExtension',
    ],
    [
      'more authorities than allowed',
      () => {
        // A path length of 0 lets this authority issue certificates to persons but allows no
        // further authority below it.
        const last = new TestAuthority(
          { subject: '/CN=Last', extensions: ['basicConstraints = critical, CA:TRUE, pathlen:0'] },
          root,
        );
        // This is the one authority too many: it stands between `last` and the person, so the
        // count below `last` is 1 where 0 is allowed.
        const tooDeep = new TestAuthority({ subject: '/CN=Too deep' }, last);
        return chain(tooDeep.issue({ subject: '/CN=Person' }), tooDeep, last, root);
      },
      'pathTooLong',
    ],
    [
      'an expired authority',
      () => {
        // Its validity ended a day before `NOW`. The person gets no special dates, so the fault
        // has to be found in a link above the person's certificate.
        const old = new TestAuthority(
          { subject: '/CN=Old', notBefore: daysAway(-9), notAfter: daysAway(-1) },
          root,
        );
        return chain(old.issue({ subject: '/CN=Person' }), old, root);
      },
      'expired',
    ],
    [
      'a certificate of tomorrow',
      () => chain(root.issue({ subject: '/CN=P', notBefore: daysAway(1) }), root),
      'notYetValid',
    ],
  ])('judges as openssl does: %s', (_, make, fault) => {
    const { holder, above, trusted } = make();
    // Revocation is ignored because these cases supply no lists, and a missing list would itself
    // be a fault. Trust comes from `roots` alone: in the home-made case the forged root is among
    // the intermediates and must not count.
    const result = validateChain({
      certificate: read(holder),
      intermediates: above.map(read),
      roots: [read(trusted)],
      time: NOW,
      revocation: 'ignored',
    });
    expect(faultOf(result)).toBe(fault);

    // Joins the certificates into one PEM text, since openssl reads several untrusted certificates
    // from a single file.
    const pem = (holders: readonly Holder[]) =>
      Buffer.concat(holders.map(({ certificate }) => Buffer.from(toPem(certificate, 'CERTIFICATE'))));
    // The file names are the same for each row, and the rows run one after another, so each
    // overwrites the files of the last. They are passed to openssl as bare names, which requires
    // it to run in the folder `testFile` writes to.
    testFile('chain.leaf', pem([holder]));
    testFile('chain.above', pem(above));
    const files = ['-CAfile', trusted.certificateFile, '-untrusted', 'chain.above', 'chain.leaf'];
    // Compares acceptance only, not the reason. Openssl judges by the present clock and not by
    // `NOW`, which makes no difference here because the dates set in the table are at least a day
    // away.
    expect(tryOpenssl(['verify', ...files]).ok).toBe(fault === undefined);
  });

  it('find the way to the trusted root when an authority is certified by several', () => {
    const other = new TestAuthority({ subject: '/CN=Other root', key: 'zode512' });
    // The request carries the name and key of `middle`, so the certificate issued on it by the
    // other root verifies the same signatures. Issuer's certificate then has two possible parents.
    const request = tryOpenssl(['req', '-new', '-key', middle.keyFile, '-subj', '/CN=Middle/C=RU']).output;
    const crossSigned = parseCertificate(other.issueOn(request, { extensions: AUTHORITY }));
    // Both certificates of Middle and both self-signed roots are offered, so only `roots` tells
    // which way is right. A search that settled on the first Middle would end at Root and fail
    // when the other root is trusted.
    const intermediates = [read(issuer), read(middle), read(root), read(other), crossSigned];
    const ask = (trusted: Holder) =>
      validateChain({
        certificate: read(ivan),
        intermediates,
        roots: [read(trusted)],
        time: NOW,
        revocation: 'ignored',
      });
    expect(namesOf(ask(root))).toEqual(['Ivan', 'Issuer', 'Middle', 'Root']);
    expect(ask(other).state).toBe('valid');
    expect(namesOf(ask(other))).toEqual(['Ivan', 'Issuer', 'Middle', 'Other root']);
    expect(buildChain(read(ivan), { intermediates, roots: [read(other)] }).at(-1)?.subjectFriendlyName).toBe(
      'Other root',
    );
  });

  it('lead through that certificate of an authority which holds, when it was renewed for the same key', () => {
    // Made with the existing key of `issuer`, so each certificate issued on this request fits the
    // signature on Ivan's certificate. The signature cannot tell them apart; dates and revocation
    // must.
    const request = openssl(['req', '-new', '-key', issuer.keyFile, '-subj', '/CN=Issuer/C=RU']);
    const again = (times: { readonly notBefore?: Date; readonly notAfter?: Date } = {}) =>
      middle.issueOn(request, { extensions: AUTHORITY, ...times });
    const old = parseCertificate(again({ notBefore: daysAway(-900), notAfter: daysAway(-30) }));
    // Kept as bytes because it is needed twice: parsed for the stores, and converted for openssl
    // to revoke.
    const replaced = again();
    // `revocationListWith` takes a certificate file, hence the conversion from DER to PEM. The
    // file name is reused, so the list has to be made before the next call overwrites it. `reason`
    // holds further openssl arguments.
    const listWith = (certificate: Uint8Array, ...reason: readonly string[]) => {
      const pem = openssl(['x509', '-inform', 'DER'], { input: certificate });
      return parseRevocationList(
        middle.revocationListWith({ certificateFile: testFile('replaced.pem', pem) }, reason),
      );
    };
    // The expired and the revoked certificate come before the good one, so taking the first match
    // would fail. The good one is at index 2, which the check below relies on.
    const stores = {
      intermediates: [old, parseCertificate(replaced), read(issuer), read(middle)],
      roots: [read(root)],
      revocationLists: [listWith(replaced)],
    };
    // `toContain` compares objects by identity, so the chain must hold the very object from the
    // stores and not an equal copy.
    expect(buildChain(read(ivan), stores)).toContain(stores.intermediates[2]);
    // Without lists nothing shows that the second certificate was revoked, so either of the two
    // current ones may be chosen. Only the expired one is ruled out.
    expect(buildChain(read(ivan), { ...stores, revocationLists: undefined })).not.toContain(old);

    // Prefers a suspended CA certificate to a revoked one: only certificates in the returned chain are checked again,
    // and the suspension may have ended.
    const suspended = again({ notAfter: daysAway(90) });
    const held = parseCertificate(suspended);
    // The good certificate is left out, so the choice is between a revoked one, which comes first,
    // and a suspended one.
    const intermediates = [parseCertificate(replaced), held, read(middle)];
    const revocationLists = [
      listWith(replaced, '-crl_reason', 'superseded'),
      listWith(suspended, '-crl_reason', 'certificateHold'),
    ];
    expect(buildChain(read(ivan), { ...stores, intermediates, revocationLists })).toContain(held);
  });

  it('end only in certificates that sign themselves, whatever else stands among the roots', () => {
    const question = {
      certificate: read(ivan),
      intermediates: [read(issuer)],
      time: NOW,
      revocation: 'ignored',
    } as const;
    // Middle is signed by Root, not by itself, so its place among the roots does not end the
    // chain, and Root is nowhere to be found.
    expect(faultOf(validateChain({ ...question, roots: [read(middle)] }))).toBe('issuerNotFound');
    expect(faultOf(validateChain({ ...question, roots: [read(ivan)] }))).toBe('issuerNotFound');
    // A trusted root asked about directly is a complete chain by itself; the intermediates play no
    // part.
    expect(validateChain({ ...question, certificate: read(root), roots: [read(root)] }).state).toBe('valid');
  });

  it('fit their purpose', () => {
    // `usage` is passed on unchanged, so a leading `critical` marks the extension critical.
    const service = (usage: string) =>
      read(
        issuer.issue({
          subject: '/CN=Service',
          extensions: ['keyUsage = digitalSignature', `extendedKeyUsage = ${usage}`],
        }),
      );
    const ask = (certificate: CertificateData, purpose: ChainQuestion['purpose']) =>
      faultOf(
        validateChain({
          certificate,
          purpose,
          intermediates: [issuer, middle].map(read),
          roots: [read(root)],
          time: NOW,
          revocation: 'ignored',
        }),
      );
    expect(ask(read(ivan), 'signing')).toBeUndefined();
    expect(ask(read(issuer), 'signing')).toBe('badUsage');
    // For time stamping the extended usage must be critical and must name nothing else; the next
    // two checks break one of these conditions each. An OCSP signer needs no critical mark.
    expect(ask(service('critical, timeStamping'), 'timeStamping')).toBeUndefined();
    expect(ask(service('timeStamping'), 'timeStamping')).toBe('badUsage');
    expect(ask(service('critical, timeStamping, emailProtection'), 'timeStamping')).toBe('badUsage');
    expect(ask(service('OCSPSigning'), 'ocspSigning')).toBeUndefined();
    expect(ask(read(ivan), 'ocspSigning')).toBe('badUsage');
  });
});

describe('revocation lists', () => {
  const revokedAt = daysAway(-2);
  // Must be the same address as in the distribution point of `person`, since a partial list
  // applies only if the two match.
  const PLACE = encodeGeneralName({ kind: 'uri', text: 'http://lists.example.ru/1.crl' });
  // Signs itself and serves as the root below. Validity begins nine days ago so that questions
  // about three days ago fall within it.
  const authority = new TestAuthority({ subject: '/CN=Lists', notBefore: daysAway(-9) });
  const person = authority.issue({
    subject: '/CN=Person',
    notBefore: daysAway(-9),
    extensions: [...PERSON, 'crlDistributionPoints = URI:http://lists.example.ru/1.crl'],
  });
  // Same name, different key. `ask` offers it as an intermediate, so a list signed by it has to be
  // rejected by signature, as the name fits.
  const twin = new TestAuthority({ subject: '/CN=Lists' });

  interface ListOptions {
    readonly signer?: Holder;
    readonly from?: Date;
    readonly until?: Date;
    /** CRLReason for the person's revocation. Without it, the list does not contain the person. */
    readonly reason?: number;
    readonly revoked?: Date;
    readonly extensions?: readonly TypedExtension[];
  }
  // An empty object gives a list of the real authority, issued yesterday, valid until tomorrow and
  // naming nobody. The serial is hexadecimal text, so it is prefixed before conversion: `0a`
  // becomes 10n. Each list has number 1, so dates alone tell which is newer.
  const aList = ({
    signer = authority,
    from = daysAway(-1),
    until = daysAway(1),
    reason,
    revoked = revokedAt,
    extensions,
  }: ListOptions) =>
    parseRevocationList(
      buildRevocationList({
        issuer: read(signer).subject,
        thisUpdate: from,
        nextUpdate: until,
        number: 1,
        revoked:
          reason === undefined ? [] : [{ serial: BigInt(`0x${read(person).serial}`), time: revoked, reason }],
        extensions,
        signer: parsePkcs8(signer.key),
      }),
    );
  // Leaves `revocation` unset, so lists are required here, unlike in the chain tests above. `time`
  // is the moment asked about and `now` the moment of asking.
  const ask = (lists: readonly ListOptions[], times: { time: Date; now?: Date } = { time: NOW }) =>
    faultOf(
      validateChain({
        certificate: read(person),
        intermediates: [read(twin)],
        roots: [read(authority)],
        revocationLists: lists.map(aList),
        ...times,
      }),
    );
  /** The scope of a list, by its encoded fields. */
  const scope = (...fields: Uint8Array[]): ListOptions => ({
    extensions: [
      { oid: ExtensionOid.issuingDistributionPoint, critical: true, value: derSequence(...fields) },
    ],
  });
  // Newer than the default list of a day ago, yet already in force at `NOW`.
  const later = { from: daysAway(-0.5) };
  // The value is the number of the full list that the changes build on. It equals the number
  // `aList` gives each list, so the changes apply to them.
  const changes: ListOptions = {
    extensions: [{ oid: ExtensionOid.deltaCrlIndicator, critical: true, value: derInteger(1) }],
  };
  const demanding: ListOptions = {
    extensions: [{ oid: '1.2.3.4', critical: true, value: derOctets(fromHex('00')) }],
  };
  // The byte 0xff is the DER form of true. In the rows below, tag 1 limits a list to persons, tag
  // 2 to authorities, and tag 4 says that it covers other issuers.
  const flag = (n: number): Uint8Array => der(contextTag(n), Uint8Array.of(0xff));
  // The outer tag is the distribution point field and the inner one selects its full name form, so
  // both wrappers are needed around the encoded name.
  const part = (name: Uint8Array): Uint8Array =>
    der(constructedContextTag(0), der(constructedContextTag(0), name));

  it('of openssl tell who is revoked', () => {
    const [good, bad] = [issuer.issue({ subject: '/CN=Good' }), issuer.issue({ subject: '/CN=Bad' })];
    // Must come before the lists are fetched in the next statement, or Bad would not be on the
    // list.
    issuer.revoke(bad, 'superseded');
    // Each link below the root needs a list from its own issuer, so one is taken from each of the
    // three authorities.
    const revocationLists = [issuer, middle, root].map((one) => parseRevocationList(one.revocationList()));
    const question = {
      intermediates: [issuer, middle].map(read),
      roots: [read(root)],
      time: NOW,
      revocationLists,
    };
    // The lists were made a moment ago, after `NOW`. A second of margin puts the question after
    // their issue and after the revocation.
    const now = new Date(Date.now() + 1000);
    expect(validateChain({ ...question, certificate: read(good), time: now }).state).toBe('valid');
    const result = validateChain({ ...question, certificate: read(bad), time: now });
    expect(faultOf(result)).toBe('revoked');
    expect(result.links.map(({ faults }) => faults)).toEqual([['revoked'], [], [], []]);
  });

  it('accuse, but clear nobody, where the certificate of the authority does not say that it signs them', () => {
    // The key usage allows signing certificates but does not mention revocation lists.
    const extensions = [AUTHORITY[0]!, 'keyUsage = critical, keyCertSign'];
    const silent = new TestAuthority({ subject: '/CN=Silent', extensions });
    const holders = ['A', 'B'].map((name) => silent.issue({ subject: `/CN=${name}` }));
    silent.revoke(holders[1]!);
    const revocationLists = [parseRevocationList(silent.revocationList())];
    const stores = { intermediates: [], roots: [read(silent)], revocationLists, time: new Date() };
    const found = holders.map((holder) => faultOf(validateChain({ ...stores, certificate: read(holder) })));
    // A is absent from the list, but a list without the right usage cannot prove that A is good. B
    // is on it, and that is enough to reject B.
    expect(found).toEqual(['revocationUnknown', 'revoked']);
  });

  // Doubt works in one direction: an expired, premature or not understood list cannot clear a
  // certificate, but an entry on it still counts against one. A newer list can lift a hold: an
  // entry with reason 6 from a day ago gives way to a list from half a day ago that no longer
  // names the person.
  it.each<[string, readonly ListOptions[], ChainFault | undefined]>([
    ['a list without the certificate', [{}], undefined],
    ['no list', [], 'revocationUnknown'],
    ['a list that has run out', [{ until: daysAway(-0.5) }], 'revocationUnknown'],
    ['a list of tomorrow', [{ from: daysAway(0.5) }], 'revocationUnknown'],
    ['a list of a namesake of the issuer', [{ signer: twin }], 'revocationUnknown'],
    ['a list of a namesake that revokes', [{ signer: twin, reason: 1 }, {}], undefined],
    ['a revoked certificate', [{ reason: 1 }], 'revoked'],
    ['one that only an old list names', [{ reason: 1, until: daysAway(-0.5) }, {}], 'revoked'],
    ['one on hold', [{ reason: 6 }], 'revoked'],
    ['one whose hold was lifted', [{ reason: 6 }, later], undefined],
    ['a list for other issuers too', [scope(flag(4))], 'revocationUnknown'],
    ['a list for some reasons', [scope(der(contextTag(3), fromHex('0640')))], 'revocationUnknown'],
    ['a list of authorities alone', [scope(flag(2))], 'revocationUnknown'],
    ['a list of persons alone', [scope(flag(1))], undefined],
    ['the part of the list that the certificate names', [scope(part(PLACE))], undefined],
    [
      'another part of the list',
      [scope(part(encodeGeneralName({ kind: 'uri', text: 'http://lists.example.ru/2.crl' })))],
      'revocationUnknown',
    ],
    ['a list of changes', [changes], 'revocationUnknown'],
    ['a list of changes that names the certificate', [{}, { ...changes, reason: 1 }], 'revoked'],
    ['a list of changes that ends a hold', [{ reason: 6 }, { ...changes, ...later, reason: 8 }], undefined],
    ['a list of changes that begins a hold', [{}, { ...changes, ...later, reason: 6 }], 'revoked'],
    ['a list with an unknown demand', [demanding], 'revocationUnknown'],
    ['one that a list with an unknown demand names', [{}, { ...demanding, reason: 1 }], 'revoked'],
    ['one that a list of tomorrow names', [{}, { from: daysAway(0.5), reason: 1 }], 'revoked'],
    [
      'one that is revoked within seconds',
      [{ reason: 1, revoked: new Date(NOW.getTime() + 9000) }],
      'revoked',
    ],
    ['a malformed scope', [scope(derBits(fromHex('00')), part(fromHex('ff')))], 'revocationUnknown'],
  ])('decide: %s', (_, lists, fault) => {
    expect(ask(lists)).toBe(fault);
  });

  it('count for the time asked about: a certificate was good until it was revoked', () => {
    // The revocation dates from two days ago, so three days ago the certificate was still good,
    // while a day and a half ago it was not.
    expect(ask([{ reason: 1 }], { time: daysAway(-3), now: NOW })).toBeUndefined();
    expect(ask([{ reason: 1 }], { time: daysAway(-1.5), now: NOW })).toBe('revoked');
    // With `now` also three days back, the list, issued one day ago, lies in the future and proves
    // nothing.
    expect(ask([{}], { time: daysAway(-3), now: daysAway(-3) })).toBe('revocationUnknown');
  });
});

describe('a revocation after the time asked about', () => {
  const authority = new TestAuthority({ subject: '/CN=Lists', notBefore: daysAway(-9) });
  const issue = (...extensions: string[]) =>
    authority.issue({ subject: '/CN=Service', notBefore: daysAway(-9), extensions });
  // The keys double as the `purpose` passed to `validateChain`, so they must stay valid purposes.
  const holders = {
    signing: issue(...PERSON),
    timeStamping: issue('keyUsage = digitalSignature', 'extendedKeyUsage = critical, timeStamping'),
  };

  // The question is about three days ago, and the revocation comes later. For signing it counts
  // only if the key is said to be compromised before that time, as with the date four days ago.
  // For time stamping a stolen key or a missing reason counts backwards, but a mere successor does
  // not.
  it.each<[keyof typeof holders, string, readonly string[], ChainFault | undefined]>([
    ['signing', 'a stolen key', ['-crl_reason', 'keyCompromise'], undefined],
    ['signing', 'a key stolen before', ['-crl_compromise', timeText(daysAway(-4))], 'revoked'],
    ['timeStamping', 'a successor', ['-crl_reason', 'superseded'], undefined],
    ['timeStamping', 'a stolen key, which dates back', ['-crl_reason', 'keyCompromise'], 'revoked'],
    ['timeStamping', 'no reason, which may be the same', [], 'revoked'],
  ])('of a certificate for %s, for %s', (purpose, _, reason, fault) => {
    const holder = holders[purpose];
    const revocationLists = [parseRevocationList(authority.revocationListWith(holder, reason))];
    const question = { certificate: read(holder), intermediates: [], roots: [read(authority)], purpose };
    // `now` lies a second ahead so that the list just made by openssl is already in force.
    const times = { time: daysAway(-3), now: new Date(Date.now() + 1000) };
    expect(faultOf(validateChain({ ...question, ...times, revocationLists }))).toBe(fault);
  });
});

describe('chains of hostile shape', () => {
  const newKey = () =>
    parsePkcs8(
      new Uint8Array(generateKeyPairSync('ed25519').privateKey.export({ format: 'der', type: 'pkcs8' })),
    );
  const name = (text: string) => encodeName([{ type: '2.5.4.3', value: text }]);
  // Sets no path length, so the depth of a chain is never the reason for a fault here.
  const ca = { oid: ExtensionOid.basicConstraints, critical: true, value: derSequence(derBoolean(true)) };
  // Raised with each certificate, so no two built here share a serial number.
  let serial = 1n;
  // Names and keys are independent: `by` is the issuer's name as written and `signer` the key that
  // really signs. They can be made to disagree.
  const certify = (
    subject: string,
    key: ReturnType<typeof newKey>,
    by: string,
    signer: ReturnType<typeof newKey>,
  ) =>
    parseCertificate(
      buildCertificate({
        serial: serial++,
        issuer: name(by),
        subject: name(subject),
        notBefore: daysAway(-1),
        notAfter: daysAway(1),
        publicKey: publicKeyOfPrivate(key),
        extensions: [ca],
        signer,
      }),
    );
  const ask = (
    certificate: CertificateData,
    intermediates: readonly CertificateData[],
    roots: CertificateData[] = [],
  ) => validateChain({ certificate, intermediates, roots, time: NOW, revocation: 'ignored' });

  it('end soon when authorities certify each other in all directions', () => {
    const keys = Array.from({ length: 12 }, newKey);
    // Twelve authorities certify each other, which gives 12 × 11 = 132 certificates. The pair of
    // an authority with itself is skipped, so none is self-signed and no chain can end. Trying
    // each path without repeats from A0 would mean 11! = 39,916,800 full-length orders.
    const mesh = keys.flatMap((key, i) =>
      keys.flatMap((signer, j) => (i === j ? [] : [certify(`A${i}`, key, `A${j}`, signer)])),
    );
    expect(faultOf(ask(certify('Person', newKey(), 'A0', keys[0]!), mesh))).toBe('issuerNotFound');
  });

  it('end soon among hundreds of issuers with one name, and still find a root there', () => {
    const key = newKey();
    // All are named A, the issuer Person names, but each has a key of its own that does not fit
    // Person's signature.
    const decoys = Array.from({ length: 200 }, () => certify('A', newKey(), 'B', key));
    const trusted = certify('A', key, 'A', key);
    expect(ask(certify('Person', newKey(), 'A', key), decoys, [trusted]).state).toBe('valid');
    // Signed by a key that belongs to none of the certificates named A. Issuers with the right
    // name exist, so the fault is the signature and not a missing issuer.
    expect(faultOf(ask(certify('Person', newKey(), 'A', newKey()), decoys, [trusted]))).toBe('badSignature');
  });
});
