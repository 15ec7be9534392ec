import { describe, expect, it } from 'vitest';
import { ExtensionOid, extensionFromText, extensionText } from './extensions';

const NOW = new Date('2030-01-02T03:04:05Z');
describe('value texts of extensions', () => {
  it.each([
    ['90.5', '2030-01-02T03:04:05.000Z - 2030-01-02T03:05:35.000Z'],
    ['-5', '2030-01-02T03:04:00.000Z'],
  ])('the use of a private key ends after %s seconds', (text, period) => {
    expect(extensionText(extensionFromText(ExtensionOid.privateKeyUsagePeriod, text, NOW))).toBe(period);
  });

  it('an alternative name that is no address stands as a name', () => {
    const { value } = extensionFromText(ExtensionOid.subjectAltName, 'Иванов, Петров');
    expect(extensionText({ oid: ExtensionOid.subjectAltName, critical: false, value })).toBe(
      'CN=Иванов, Петров',
    );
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
