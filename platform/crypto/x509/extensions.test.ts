/*
 * Checks how typed value texts become extension DER, and which texts are refused with a
 * `TypeError`.
 */
import { describe, expect, it } from 'vitest';
import { Tag, readWhole } from '../asn1/ber';
import { ExtensionOid, extensionFromText } from './extensions';
import { generalNameText, readGeneralNames } from './generalNames';

const NOW = new Date('2030-01-02T03:04:05Z');

describe('value texts of extensions', () => {
  // 90.5 seconds after 03:04:05 is 03:05:35.5, written without the fraction. With -5 the end
  // precedes `NOW`, so only the end, tag 0x81, is written.
  it.each([
    ['90.5', '0"\x80\x0f20300102030405Z\x81\x0f20300102030535Z'],
    ['-5', '0\x11\x81\x0f20300102030400Z'],
  ])('the use of a private key ends after %s seconds', (text, period) => {
    const { value } = extensionFromText(ExtensionOid.privateKeyUsagePeriod, text, NOW);
    expect(Buffer.from(value).toString('latin1')).toBe(period);
  });

  // The comma yields two entries, neither of them recognizable, so the undivided text becomes the
  // common name.
  it('an alternative name that is no address stands as a name', () => {
    const { value } = extensionFromText(ExtensionOid.subjectAltName, 'Иванов, Петров');
    const names = readGeneralNames(readWhole(value, Tag.sequence));
    expect(names.map(generalNameText)).toEqual(['CN=Иванов, Петров']);
  });

  it.each([
    [ExtensionOid.keyUsage, 'signing'],
    [ExtensionOid.certificatePolicies, 'класс средства ЭП КС2'],
    [ExtensionOid.identificationKind, '4'],
    [ExtensionOid.issuerSignTool, 'a\\nb'],
    [ExtensionOid.privateKeyUsagePeriod, 'завтра'],
    [ExtensionOid.basicConstraints, 'CA:TRUE'],
  ])('%s refuses "%s"', (oid, text) => {
    expect(() => extensionFromText(oid, text)).toThrow(TypeError);
  });
});
