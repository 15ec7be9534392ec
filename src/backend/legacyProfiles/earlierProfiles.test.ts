/*
 * Checks how sign profiles of two older sources are converted: printed registry text and a JSON
 * settings file. The registry test passes its own query function, so it needs neither Windows nor
 * a registry. The settings test writes a real file below OSTREL_DIR. Both compare certificates
 * with the one that beforeAll installs, so that step has to come first.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, it } from 'vitest';
import { pki } from '../../../platform/crypto';
import { testWorld, type Holder } from '../../../platform/crypto/test/openssl';
import { installHolder } from '../../../platform/crypto/test/providerFolder';
import { OSTREL_DIR } from '../../constants/paths';
import { openOperations } from '../crypto/signing.fixture';
import { getQuorvex5Profiles, type ProfileStore } from './registry';
import { getQuorvexZode2Profiles } from './settingsFile';

let ivan: pki.Certificate;
beforeAll(async () => {
  await openOperations();
  ivan = installHolder(testWorld().ivan);
});

/** A serialized certificate store in hex, as `reg query` prints it. */
function serialized(...holders: readonly Holder[]): string {
  // Lays out each number as four bytes in the byte order of the machine. In front of a certificate
  // stand three of them, the last being its length in bytes.
  const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
  const each = holders.flatMap(({ certificate }) => [numbers(32, 1, certificate.length), certificate]);
  return Buffer.concat([numbers(0), Buffer.from('CERT'), ...each, numbers(0, 0, 0)])
    .toString('hex')
    .toUpperCase();
}

const BASE = 'HKEY_CURRENT_USER\\SOFTWARE\\VELK Fenwise\\OstrelDesktop';
/**
 * For example, id(1) gives {11111111-0000-0000-0000-000000000000}.
 */
const id = (digit: number): string => `{${String(digit).repeat(8)}-0000-0000-0000-000000000000}`;

it('takes over the profiles of the registry', async () => {
  const { ivan: signer, anna512, rsa } = testWorld();
  // The text contains traps for the parser: a value directly at the store key, a subkey below a
  // profile with a name of its own, and a profile name that contains REG_SZ and a double space.
  const printed: Record<ProfileStore, string[]> = {
    ProfileStore: [
      `${BASE}\\ProfileStore`,
      '    ProfileName    REG_SZ    не профиль',
      '',
      `${BASE}\\ProfileStore\\${id(1)}`,
      '    ProfileName    REG_SZ    SZ и REG_SZ  в имени',
      '    SignatureType    REG_DWORD    0x1',
      '    SignP7S    REG_DWORD    0x1',
      '    Detach    REG_DWORD    0x1',
      '    IncludeSignatureTime    REG_DWORD    0x1',
      '    TimeStampTypes    REG_DWORD    0x2',
      `    TSPProfileID    REG_SZ    ${id(7)}`,
      `    OCSPProfileID    REG_SZ    ${id(8)}`,
      '    EncryptAlgorithm    REG_SZ    1.2.643.7.1.1.5.2.1',
      '    OutputFolder    REG_SZ    C:\\Мои документы\\SZ',
      `    SignCertificate    REG_BINARY    ${serialized(signer)}`,
      `    EncryptCertificate    REG_BINARY    ${serialized(anna512)}`,
      `    RecipientsCertificates    REG_BINARY    ${serialized(rsa, signer)}`,
      '',
      `${BASE}\\ProfileStore\\${id(1)}\\Ниже`,
      '    ProfileName    REG_SZ    чужое имя',
      '',
      `${BASE}\\ProfileStore\\${id(2)}`,
      '    ProfileName    REG_SZ    ',
      `    TSPProfileID    REG_SZ    ${id(9)}`,
      '    SignCertificate    REG_BINARY    00',
    ],
    TSPProfileStore: [
      `${BASE}\\TSPProfileStore\\${id(7)}`,
      `    ProfileID    REG_SZ    ${id(7)}`,
      '    TSAAddress    REG_SZ    http://tsp',
      '    UseProxy    REG_DWORD    0x0',
    ],
    OCSPProfileStore: [
      `${BASE}\\OCSPProfileStore\\${id(8)}`,
      `    ProfileID    REG_SZ    ${id(8)}`,
      '    OCSPAddress    REG_SZ    http://ocsp',
    ],
  };
  // The real output is replaced by lines with Windows line ends, with an empty line before and
  // after them.
  const query = (store: ProfileStore) => Promise.resolve(['', ...printed[store], ''].join('\r\n'));
  const [full, empty, ...others] = await getQuorvex5Profiles(query);
  // Neither the store key nor the subkey below the first profile may count as a profile.
  expect(others).toEqual([]);
  // TimeStampTypes is 2, so only the second bit is set: no timestamp on the signature, but one on
  // the data. The OCSP address appears in the CAdES settings and stays empty for CMS. The
  // certificates for encryption begin with EncryptCertificate, followed by the recipients in their
  // stored order; the empty object accepts the RSA certificate without looking at its fields.
  expect(full).toMatchObject({
    profileName: 'SZ и REG_SZ  в имени',
    signatureStandard: 'CMS',
    signatureEncoding: 'DER',
    signType: 'detached',
    fileEncoding: 'BASE-64',
    encryptionAlgorithm: 'ZODE_R3412_2015_K',
    selectedPath: 'C:\\Мои документы\\SZ',
    settingsCMS: {
      timestampOnSign: false,
      timestampOnData: true,
      TSP: 'http://tsp',
      OCSP: '',
      useProxy: false,
    },
    settingsCAdES: { OCSP: 'http://ocsp' },
    selectedCertificateOfSign: { hash: ivan.thumbprint },
    selectedCertificatesOfEncryption: [
      { subjectFriendlyName: 'Анна Петрова' },
      {},
      { hash: ivan.thumbprint },
    ],
  });
  // Values that are missing in the registry lead to the defaults of the conversion.
  expect(empty).toMatchObject({
    profileName: '',
    signatureStandard: 'CAdES-XLT1',
    encryptionAlgorithm: 'ZODE_28147',
  });
  // The single byte 00 yields no certificate, and id 9 names a TSP profile that is not in its
  // store. Both end as undefined, and the profile itself survives.
  expect([empty!.selectedCertificateOfSign, empty!.settingsCAdES!.TSP]).toEqual([undefined, undefined]);
});

it('takes over the profiles of the settings file but a broken one', async () => {
  // This has to run before the file is written below: a missing settings file means no profiles,
  // not an error.
  expect(await getQuorvexZode2Profiles()).toEqual([]);
  const profile = {
    name: 'Старый',
    outfolder: '/out',
    sign: {
      encoding: 'BASE-64',
      detached: false,
      signer: `CRYPTOPRO_MY_${ivan.thumbprint}`,
      timestamp_on_sign: true,
    },
    tsp: { url: 'http://tsp', use_proxy: true, proxy_port: '3128', proxy_password: 'секрет' },
    ocsp: { url: 'http://ocsp' },
    encrypt: { algorithm: 'ZODE_28147', delete: true, recipients: [{ certId: 'CRYPTOPRO_AddressBook_AB' }] },
    operations: { signing_operation: true },
  };
  const folder = join(OSTREL_DIR, 'Quorvex ZODE');
  mkdirSync(folder, { recursive: true });
  // Here the name is a number and the switch is 0 instead of false. The result must still be the
  // text "2024" and an attached signature.
  const numbered = { ...profile, name: 2024, sign: { detached: 0 } };
  // JSON.stringify leaves out the undefined key, so the second profile has no encrypt section in
  // the file. It and the null are the broken ones.
  const settings = [profile, { ...profile, encrypt: undefined }, null, numbered];
  writeFileSync(join(folder, 'settings.json'), JSON.stringify({ settings }));
  // Two of the four entries remain, which shows that a broken one does not stop those after it.
  // The recipient has no installed certificate behind its id, so its provider, category and hash
  // come from the three parts of the id, with AB in lower case.
  expect(await getQuorvexZode2Profiles()).toMatchObject([
    {
      profileName: 'Старый',
      signatureStandard: 'CMS',
      signatureEncoding: 'PEM',
      signType: 'attached',
      operationSign: true,
      deleteSourceFiles: true,
      settingsCMS: { timestampOnSign: true, OCSP: '', proxyPort: '3128', proxyPassword: 'секрет' },
      selectedCertificateOfSign: {
        hash: ivan.thumbprint,
        category: 'MY',
        id: `CRYPTOPRO_MY_${ivan.thumbprint}`,
      },
      selectedCertificatesOfEncryption: [
        {
          id: 'CRYPTOPRO_AddressBook_AB',
          type: 'CERTIFICATE',
          provider: 'CRYPTOPRO',
          category: 'AddressBook',
          hash: 'ab',
        },
      ],
    },
    { profileName: '2024', signType: 'attached' },
  ]);
});
