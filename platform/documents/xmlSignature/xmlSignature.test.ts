/*
 * Signs small contracts with keys from a test world, edits the resulting text and checks what a
 * receiver would conclude from it. Most cases build a file with `signed` or `enclose`, change it
 * by string replacement and hand it to `outcome`, which condenses the reader's answer into one
 * word. Refusals reach the tests as exceptions instead, because `first` throws the message that
 * the reader returns for a signature it cannot check. All cases share one `world`, which has to be
 * created before any of them runs.
 */
import { encode } from 'iconv-lite';
import { XmlDocument } from 'libxml2-wasm';
import { beforeAll, describe, expect, it, vi } from 'vitest';
import { pki } from '../../crypto';
import { openssl, testWorld, type Holder, type TestWorld } from '../../crypto/test/openssl';
import { enclose, signXml, x509, type XmlSigning } from '../test/signXml';
import { transcodingXml } from '../xmlText';
import { isSignedBy, isSignedWithKey, readXmlSignatures, XmlSignatureError, type XmlSignature } from '.';

/**
 * Filled in `beforeAll`, so it may be read in test bodies and in default parameters, which are
 * evaluated at each call, but not while the `describe` blocks are being collected.
 */
let world: TestWorld;
beforeAll(() => {
  world = testWorld();
});

/**
 * Starts with a space so that it can follow a tag name directly. Signatures get the same text as
 * `scope`, because the inclusive forms write inherited namespace declarations into the canonical
 * ds:SignedInfo.
 */
const SCOPE = ' xmlns="urn:contract" xmlns:x="urn:other"';
/**
 * The double spaces, single quotes and CDATA section disappear in the canonical form, so a digest
 * over the raw text would not match. Keep them when editing this sample.
 */
const contract = (encoding = 'UTF-8') => `<?xml version="1.0" encoding="${encoding}"?><?mark x?>
<Договор${SCOPE}  Номер='1'><Цена   x:вид="руб.">100</Цена>
  <Покупатель><![CDATA[ООО "Ромашка" & Ко]]></Покупатель></Договор>`;

/**
 * Gives undefined if the document has no signature that counts, and throws if the first one was
 * replaced by a message.
 */
const first = (text: string): XmlSignature | undefined => {
  const [signature] = readXmlSignatures(text);
  if (typeof signature === 'string') throw new XmlSignatureError(signature);
  return signature;
};

/** Checks the file like its receiver. Returns "signed", or what is wrong. */
function outcome(
  file: string | Uint8Array,
  { certificate }: Pick<Holder, 'certificate'> = world.ivan,
): string {
  // The order decides which word is returned when several things are wrong. A changed price leaves
  // ds:SignedInfo intact, so the key still matches and the answer is "changed", not "another key".
  const signature = first(typeof file === 'string' ? file : transcodingXml(file));
  if (!signature) return 'no signature';
  if (!isSignedBy(signature, pki.Certificate.import(certificate))) return 'another key';
  if (!signature.isUnchanged) return 'changed';
  return signature.isPartial ? 'partial' : 'signed';
}

const signed = (signing: XmlSigning = {}, signer = world.ivan) =>
  enclose(contract(), signXml(contract(), signer, { scope: SCOPE, ...signing }));

describe.each(['UTF-8', 'windows-1251', 'UTF-16LE'])('a document in %s', (encoding) => {
  it.each(['--c14n', '--c14n11', '--exc-c14n'] as const)('verifies in the form %s', (form) => {
    const text = contract(encoding);
    // UTF-16LE gets a byte order mark, which `encode` would not add by itself.
    const bytes = (content: string) => encode(content, encoding, { addBOM: encoding === 'UTF-16LE' });
    // The exclusive form omits unused namespace declarations.
    const scope = form === '--exc-c14n' ? '' : SCOPE;
    const file = enclose(text, signXml(bytes(text), world.ivan, { form, scope }));
    expect(outcome(bytes(file))).toBe('signed');
    expect(outcome(bytes(file.replace('100', '900')))).toBe('changed');
    expect(outcome(bytes(file.replace('Ромашка', 'Рюмашка')))).toBe('changed');
    expect(outcome(bytes(file), world.anna512)).toBe('another key');
  });
});

it('takes a list of prefixes for a part of the signature', () => {
  expect(outcome(signed({ form: '--exc-c14n', scope: '', withPrefixList: true }))).toBe('signed');
});

it('finds out how a file is encoded', () => {
  const text = (encoding: string) => `<?xml version="1.0"${encoding}?><a>Договор поставки оборудования</a>`;
  // Pairs of a declaration and the encoding really used. They disagree in the third and fourth
  // pairs, where the bytes must win over the declaration, and the last one puts the declared name
  // 2000 spaces away from the start.
  const files: [string, string][] = [
    ['', 'utf8'],
    ['', 'win1251'],
    [' encoding="UTF-8"', 'win1251'],
    [' encoding="utf-16"', 'utf8'],
    [" standalone='no' encoding='cp866'", 'cp866'],
    [' encoding="koi8-r"', 'koi8-r'],
    [`${' '.repeat(2000)}encoding="cp866"`, 'cp866'],
  ];
  for (const [declaration, encoding] of files) {
    const bytes = encode(text(declaration), encoding);
    expect(transcodingXml(bytes), `${encoding}${declaration}`).toBe(text(declaration));
  }
  // These bytes are plain ASCII, but the declared encoding could give them another meaning and so
  // move the end of the comment. Such a file must be refused instead of being read in one of two
  // ways.
  const endingEarlier =
    '<?xml version="1.0" encoding="utf-7"?><a><!-- +AC0ALQA+-900 +ADwAIQAtAC0- -->100</a>';
  expect(() => transcodingXml(Buffer.from(endingEarlier))).toThrow('кодировку');
  // 0x1000_0000 bytes are 256 MiB, which must be refused for the size alone.
  expect(() => transcodingXml(Buffer.alloc(0x1000_0000))).toThrow('слишком велик');
});

it('knows keys of 512 bits, and keys without a certificate', () => {
  expect(outcome(signed({ size: 512 }, world.anna512), world.anna512)).toBe('signed');
  // The DER structure ends with the key itself, so its last 64 bytes are the two 32-byte
  // coordinates of a 256-bit key. They serve below as the `PublicKey` of the second hint.
  const spki = openssl(['pkey', '-in', world.ivan.keyFile, '-pubout', '-outform', 'DER']);
  const signature = first(
    signed({
      keyInfo: `<ds:DEREncodedKeyValue>${spki.toString('base64')}</ds:DEREncodedKeyValue>
        <k:GOSTR34102012-256-KeyValue xmlns:k="urn:keys"><k:NamedCurve URI="urn:oid:1.2.643.2.2.35.1"/>
        <k:PublicKey>${spki.subarray(-64).toString('base64')}</k:PublicKey></k:GOSTR34102012-256-KeyValue>
        <k:GOSTR34102001KeyValue xmlns:k="urn:keys"/>`,
    }),
  )!;
  const { keys, keysWithParams } = signature.keyInfo;
  // Exactly two results are expected: the GOSTR34102001KeyValue element has neither curve nor key,
  // so `parseKeyNode` returns undefined and the hint is dropped.
  expect([...keys, ...keysWithParams].map((key) => isSignedWithKey(signature, key))).toEqual([true, true]);
});

it('checks a document that stands inside its signature', () => {
  // Inside the file the object inherits the ds declaration from ds:Signature, but its canonical
  // form spells it out. Therefore the text for the digest has the declaration and the text for the
  // file does not.
  const xml = (scope = '') => `<ds:Object${scope} Id="a"><Цена>100</Цена></ds:Object>`;
  const parts = [{ id: 'a', xml: xml(' xmlns:ds="http://www.w3.org/2000/09/xmldsig#"') }];
  const file = signXml('', world.ivan, { parts, objects: xml() });
  expect(outcome(file)).toBe('signed');
  expect(outcome(file.replace('100', '900'))).toBe('changed');
  // The added element stands beside the signed ds:Object, not in it, so the digest still matches
  // and only `isPartial` notices it.
  expect(outcome(file.replace('</ds:Signature>', '<Цена>900</Цена></ds:Signature>'))).toBe('partial');
  // A signature that excludes itself covers nothing if it is the root element.
  const enveloped = signed({ form: '--exc-c14n', scope: '' });
  // Cuts the signature out of the contract, up to the closing tag of the root. The exclusive form
  // with an empty scope keeps ds:SignedInfo independent of its surroundings, so the key still
  // matches and the result is "changed".
  const alone = enveloped.slice(enveloped.indexOf('<ds:Signature '), enveloped.lastIndexOf('</'));
  expect(outcome(alone)).toBe('changed');
});

describe('a forged document', () => {
  it('is not signed by a person whose certificate it merely holds', () => {
    const file = signed({ keyInfo: x509(world.ivan) + x509(world.revoked) }, world.revoked);
    expect(outcome(file)).toBe('another key');
    expect(outcome(file, world.revoked)).toBe('signed');
  });

  it('does not pass for signed by another certificate of the same key', () => {
    const ownKey = ['req', '-new', '-key', world.ivan.keyFile, '-subj', '/CN=Director'];
    // A second certificate for the key of the same holder, under another subject. The key alone
    // cannot tell the two apart.
    const other = { certificate: world.issuer.issueOn(openssl(ownKey)) };
    const naming = ({ certificate }: Holder, more = '') => {
      const digest = openssl(['dgst', '-sha256', '-binary'], { input: certificate }).toString('base64');
      return `<ds:Object><q:QualifyingProperties xmlns:q="http://uri.etsi.org/01903/v1.3.2#">
      <q:SigningCertificate><q:Cert><q:CertDigest>
        <ds:DigestMethod Algorithm="http://www.w3.org/2001/04/xmlenc#sha256"/>
        <ds:DigestValue>${digest}</ds:DigestValue></q:CertDigest></q:Cert></q:SigningCertificate>${more}
      </q:QualifyingProperties></ds:Object>`;
    };
    const objects = naming(world.ivan);
    // The nested signature names the certificate of another holder. `readCertificateDigests` must
    // skip it, since `isSignedBy` requires every digest it gets to match.
    const counter = `<q:CounterSignature><ds:Signature>${naming(world.rsa)}</ds:Signature></q:CounterSignature>`;
    expect(outcome(signed({ objects: naming(world.ivan, counter) }))).toBe('signed');
    expect(outcome(signed({ objects }))).toBe('signed');
    // Without a certificate digest there is nothing to compare, so any certificate with the right
    // key is accepted.
    expect(outcome(signed(), other)).toBe('signed');
    expect(outcome(signed({ objects }), other)).toBe('another key');
  });

  it('does not take a signed part for the whole', () => {
    const part = { id: 'оплата', xml: '<Оплата Id="оплата">100</Оплата>' };
    const signature = signXml('', world.ivan, { parts: [part], form: '--exc-c14n' });
    const document = (more: string) => `<Документ>${part.xml}${more}${signature}</Документ>`;
    // Around a signed part, comments and white space are tolerated, but a sibling element is not,
    // even though the digest of the part still matches.
    const cases = {
      signed: document('\n<!-- примечание -->'),
      partial: document('<Оплата>900</Оплата>'),
      changed: document('').replace('>100<', '>900<'),
    };
    for (const [expected, file] of Object.entries(cases)) expect(outcome(file)).toBe(expected);
    const security = 'xmlns="http://docs.oasis-open.org/wss/2004/01/secext"';
    // The attribute is harmless here because a security header is judged by `holdsMore`, which
    // looks at elements and text but not at attributes. Other elements around the signed part may
    // not have one, apart from schema hints.
    const token = `<Security ${security} a="1"><BinarySecurityToken>MII</BinarySecurityToken>${signature}</Security>`;
    for (const frame of [`<Подписи>${signature}</Подписи>`, `<Header>${token}</Header>`]) {
      expect(outcome(`<Документ>${frame}<Тело>${part.xml}</Тело></Документ>`)).toBe('signed');
      // Even an empty element counts as unsigned content if it neither contains a signature nor
      // surrounds the signed part.
      expect(outcome(`<Документ>${frame}<Тело><a/>${part.xml}</Тело></Документ>`)).toBe('partial');
    }
    const keyInfo = '<ds:KeyInfo xmlns:ds="http://www.w3.org/2000/09/xmldsig#">Цена 900</ds:KeyInfo>';
    // Unlike `token`, this header contains no signature, so it is not accepted as a frame.
    const loose = `<Security ${security}><BinarySecurityToken>Цена 900</BinarySecurityToken></Security>`;
    for (const more of ['и 900', keyInfo, loose]) expect(outcome(document(more))).toBe('partial');
    expect(outcome(document('').replace('<Документ>', '<Документ отменён="да">'))).toBe('partial');
    expect(outcome(`<?xml-stylesheet href="x"?>${document('')}`)).toBe('partial');
    // The spelling `id` counts like `Id`, so the reference has two possible targets and
    // `elementById` throws.
    expect(() => outcome(document('<Оплата id="оплата">900</Оплата>'))).toThrow('несколько элементов');
  });

  it('does not take what is hidden in the signature for signed', () => {
    const forged = `<Цена${SCOPE}>900</Цена>`;
    for (const signing of [
      { objects: `<ds:Object>${forged}</ds:Object>` },
      { objects: `<ds:Object><ds:Manifest>${forged}</ds:Manifest></ds:Object>` },
      { objects: '<ds:Object>Цена: 900</ds:Object>' },
      { objects: forged },
      { keyInfo: x509(world.ivan) + forged },
      { keyInfo: `${x509(world.ivan)}Цена: 900` },
    ]) {
      expect(outcome(signed(signing)), JSON.stringify(signing)).toBe('partial');
    }
    const root = '<Договор Id="a"><Цена>100</Цена></Договор>';
    const hiding = `<ds:Signature xmlns:ds="http://www.w3.org/2000/09/xmldsig#">${forged}</ds:Signature>`;
    for (const withoutAll of [false, true]) {
      const file = enclose(root, signXml(root, world.ivan, { withoutAll, rootId: 'a' }));
      expect(outcome(file)).toBe('signed');
      expect(outcome(file.replace('</ds:Signature>', `${forged}</ds:Signature>`))).toBe('partial');
      // The second signature is empty and holds only the forged price. If the filter leaves out
      // all signatures, the digest still matches and `isPartial` has to find the price; otherwise
      // the addition is part of the hashed content and breaks the digest.
      expect(outcome(enclose(file, hiding))).toBe(withoutAll ? 'partial' : 'changed');
    }
  });

  it('does not let a signed value be split', () => {
    const signature = signXml(contract(), world.ivan, { scope: SCOPE });
    expect(outcome(contract().replace('100', `100${signature}`))).toBe('signed');
    // Taking the signature out joins 10 and 0 to 100 again, so the digest matches. What gives the
    // file away is an element with two pieces of text that are not blank.
    expect(outcome(contract().replace('100', `10${signature}0`))).toBe('partial');
    expect(outcome(signed().replace('100', '100<!-- руб. -->'))).toBe('signed');
    expect(outcome(signed().replace('100', '10<!-- руб. -->0'))).toBe('partial');
  });

  it('does not let signed parts change places', () => {
    const parts = ['a', 'b'].map((id) => ({ id, xml: `<Счёт Id="${id}">${id}</Счёт>` }));
    const signature = signXml('', world.ivan, { parts });
    const [from, to] = parts.map(({ xml }) => xml);
    // Each part is found by its id wherever it stands, so both digests match after the swap. The
    // result is "partial" because more than one separate part is signed.
    const transfer = `<Перевод><Откуда>${to}</Откуда><Куда>${from}</Куда>${signature}</Перевод>`;
    expect(outcome(transfer)).toBe('partial');
  });

  it.each([
    [
      'a shared secret',
      /urn[^"]*gostr34102012-gostr[^"]*/,
      'http://www.w3.org/2000/09/xmldsig#hmac-sha1',
      'Алгоритм',
    ],
    [
      'a style sheet',
      /http[^"]*enveloped-signature/,
      'http://www.w3.org/TR/1999/REC-xslt-19991116',
      'Преобразование',
    ],
    ['something elsewhere', 'URI=""', 'URI="file:///etc/passwd"', 'Ссылка'],
    ['an expression', 'URI=""', 'URI="#xpointer(id(\'a\'))"', 'Ссылка'],
    ['nothing', /<ds:Reference[^]*<\/ds:Reference>/, '', 'ничего не охватывает'],
    ['what a document type adds', /<Договор/, '<!DOCTYPE a [<!ENTITY e "100">]><Договор', 'DOCTYPE'],
  ])('is not checked when it relies on %s', (_, genuine, forged, message) => {
    // The replacements also alter signed data, but that does not matter: reading fails with the
    // message before any key is compared.
    expect(() => outcome(signed().replace(genuine, forged))).toThrow(message);
  });
});

it('verifies the first of several signatures, if it leaves out the others', () => {
  const bySeveral = (withoutAll: boolean) => {
    const signatures = [world.ivan, world.revoked].map((signer) =>
      signXml(contract(), signer, { scope: SCOPE, withoutAll }),
    );
    return enclose(contract(), signatures.join(''));
  };
  expect(outcome(bySeveral(true))).toBe('signed');
  expect(outcome(bySeveral(true).replace('100', '900'))).toBe('changed');
  // Each signature leaves out only itself here, so the second one, added later, is part of what
  // the first is checked against.
  expect(outcome(bySeveral(false))).toBe('changed');
  // Empty signatures do not count towards `MAX_SIGNERS`, but 20,000 of them exceed
  // `MAX_SIGNATURES`.
  const endless = '<ds:Signature xmlns:ds="http://www.w3.org/2000/09/xmldsig#"/>'.repeat(20_000);
  expect(() => outcome(enclose(bySeveral(true), endless))).toThrow('слишком много подписей');
});

it('checks many signatures with many references in a moment', () => {
  const part = '<Цена Id="a">100</Цена>';
  const one = signXml('', world.ivan, { parts: [{ id: 'a', xml: part }], form: '--exc-c14n' });
  // Exactly at both limits, 20 references in each of 20 signatures, so nothing is refused.
  // Repeating references invalidates the signature value, which `readXmlSignatures` does not
  // verify.
  const many = one
    .replace(/<ds:Reference[^]*<\/ds:Reference>/, (reference) => reference.repeat(20))
    .repeat(20);
  const leavingOut = signXml(contract(), world.ivan, { scope: SCOPE, withoutAll: true }).repeat(20);
  // Together with the 20 real signatures this makes 920, still below the limit of 1000.
  const empty = '<ds:Signature xmlns:ds="http://www.w3.org/2000/09/xmldsig#"/>'.repeat(900);
  const searching = vi.spyOn(XmlDocument.prototype, 'find');
  readXmlSignatures(`<a>${part}${many}${'<b c="1"/>'.repeat(20_000)}</a>`);
  readXmlSignatures(enclose(contract(), leavingOut + empty + '<b/>'.repeat(40_000)));
  // Counts searches instead of measuring time, so the result does not depend on the machine. The
  // first document alone has 400 references, so one search per reference would already exceed 200;
  // the cache of ids prevents that.
  expect(searching.mock.calls.length).toBeLessThan(200);
  searching.mockRestore();
});
