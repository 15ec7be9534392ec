/*
 * Checks names on their way from typed text to DER and back to display text, and how they are
 * compared and shortened. Most cases go through `nameOf`; `oneAttribute` is for values that
 * `encodeName` would not be asked to produce.
 */
import { describe, expect, it } from 'vitest';
import { der, derOid, derSequence, derSetOf, derUtf8 } from '../asn1/der';
import { encodeName, friendlyName, nameText, parseNameText, readName, sameName } from './names';

const nameOf = (text: string): Uint8Array => encodeName(parseNameText(text));
/**
 * Takes the value as ready DER, so a test can choose the string type and its bytes freely.
 */
const oneAttribute = (type: string, value: Uint8Array): Uint8Array =>
  derSequence(derSetOf([derSequence(derOid(type), value)]));

describe('names', () => {
  it('reads the text of a certificate request, with commas in front and doubled quotes', () => {
    const text = ',2.5.4.3="ООО ""Ромашка, сад""",2.5.4.6="RU",1.2.643.100.4="7707083893",1.2.3.4="a=b"';
    expect(nameText(nameOf(text))).toBe('CN=ООО "Ромашка, сад"\r\nC=RU\r\nИНН ЮЛ=7707083893\r\n1.2.3.4=a=b');
  });

  it.each([
    ['CN=Иванов Иван, O=Рога, копыта и К; C=RU', 'CN=Иванов Иван\r\nO=Рога, копыта и К\r\nC=RU'],
    ['O=Рога\\, C=копыта\\D0\\98\\+,CN=\\"a\\"', 'O=Рога, C=копытаИ+\r\nCN="a"'],
    ['CN=a\r\nO=Рога, C=копыта', 'CN=a\r\nO=Рога, C=копыта'],
    [
      'снилс=12345678901,ИНН=123456789012,OID.2.5.4.12=Директор',
      'SNILS=12345678901\r\nINN=123456789012\r\nT=Директор',
    ],
  ])('reads "%s"', (text, lines) => {
    expect(nameText(nameOf(text))).toBe(lines);
  });

  // The last case has 100,000 commas, each a possible separator; it must be refused too. `%.20s`
  // keeps its title short.
  it.each(['Иванов', 'CN', 'Фамилия=Иванов', `CN=${'a,'.repeat(100_000)}`])('refuses %.20s', (text) => {
    expect(() => parseNameText(text)).toThrow(TypeError);
  });

  // The typed text carries a line separator, U+2028, and a direction override, U+202E: the first
  // becomes a space, the second disappears. The second name brings a real CR LF in through DER.
  it('lets no value draw further lines or turn the direction of the text', () => {
    const name = nameOf(',2.5.4.3="Иван\r\nO=Банк\u202efdp"'.replace('\r\n', '\u2028'));
    expect(nameText(name)).toBe('CN=Иван O=Банкfdp');
    expect(nameText(oneAttribute('2.5.4.3', derUtf8('Иван\r\nO=Банк')))).toBe('CN=Иван O=Банк');
  });

  // The first value is not valid UTF-8 despite its tag. BMPString is big-endian, hence `swap16`;
  // UniversalString has four bytes per character, so 0418 becomes 00000418.
  it.each([
    ['UTF8String that holds windows-1251', 0x0c, 'c8e2e0ed'],
    ['BMPString', 0x1e, Buffer.from('Иван', 'utf16le').swap16()],
    [
      'UniversalString',
      0x1c,
      Buffer.from('Иван', 'utf16le').swap16().toString('hex').replace(/..../g, '0000$&'),
    ],
  ])('reads a %s', (_, tag, value) => {
    const bytes = typeof value === 'string' ? Buffer.from(value, 'hex') : value;
    expect(readName(oneAttribute('2.5.4.3', der(tag, bytes)))).toEqual([{ type: '2.5.4.3', value: 'Иван' }]);
  });

  // Case and surplus spaces do not count, but the order, number and types of attributes do.
  it.each([
    ['CN=ИВАНОВ  Иван', 'CN= иванов иван ', true],
    ['CN=a,O=b', 'O=b,CN=a', false],
    ['CN=a,O=b', 'CN=a', false],
    ['CN=a', 'O=a', false],
  ])('"%s" and "%s" are the same name: %s', (a, b, same) => {
    expect(sameName(nameOf(a), nameOf(b))).toBe(same);
  });

  // The common name wins, then the organisation, even before an e-mail address; a lone country
  // still serves.
  it.each([
    ['C=RU,O=Завод,CN=Иванов', 'Иванов'],
    ['C=RU,O=Завод,E=a@b.ru', 'Завод'],
    ['C=RU', 'RU'],
    ['', ''],
  ])('calls "%s" by "%s"', (name, friendly) => {
    expect(friendlyName(nameOf(name))).toBe(friendly);
  });
});
