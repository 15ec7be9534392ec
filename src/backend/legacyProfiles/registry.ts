/*
 * Converts the sign profiles that an older Windows product left in the registry into profiles of
 * this program. The text printed by reg.exe is parsed into records by convertProfiles. Each sign
 * profile refers to an OCSP and a TSP profile by id, so these are looked up in two further stores
 * and merged into its timestamp settings. Certificates are stored as hex text and pass through
 * certStore. Missing or damaged values become undefined, defaults or empty lists, so that one of
 * them does not cost the whole profile.
 */
import { DataFormat, membersOf } from '../../../platform/crypto';
import type { PkiItem } from '../../types/pkiItem';
import type { TimestampSettings } from '../../types/processing';
import type { SignProfile } from '../../types/signProfile';
import { execPromise } from '../systemPrograms/execPromise';
import { convertX509ToCertificates } from '../crypto/pkiItems';
import { certStore } from '../singletons';
import { convertProfiles, type RegistryProfile, type RegistryValue } from './registryOutput';

/**
 * The names are also the last part of the registry key that commandQuery builds.
 */
export type ProfileStore = 'ProfileStore' | 'OCSPProfileStore' | 'TSPProfileStore';

/**
 * Returns a command that prints a registry key with its subkeys in UTF-8. The programs have full paths, or else Windows might
 * start others with the same names from the current folder. Not tested on Windows yet.
 */
function commandQuery(typeProfile: ProfileStore): string[] {
  const inSystem = (name: string) => `${process.env.SystemRoot ?? 'C:\\Windows'}\\System32\\${name}`;
  const key = `HKCU\\SOFTWARE\\VELK Fenwise\\OstrelDesktop\\${typeProfile}`;
  const query = [inSystem('reg.exe'), 'query', key, '/s'];
  // The code page applies to the console that both programs share, so chcp must run first and in
  // the same cmd.exe. Its own message goes to nul, or it would stand before the registry text.
  return [inSystem('cmd.exe'), '/d', '/c', inSystem('chcp.com'), '65001', '>nul', '&&', ...query];
}

async function queryRegistry(typeProfile: ProfileStore): Promise<string> {
  if (process.platform !== 'win32') return '';
  const [program, ...args] = commandQuery(typeProfile);
  // If the older product was never installed, the key does not exist.
  return execPromise(program!, args).catch(() => '');
}

/** Returns the sign profiles of the older product for Windows, which stored them in the registry. */
export async function getQuorvex5Profiles(query = queryRegistry): Promise<SignProfile[]> {
  const records = convertProfiles(await query('ProfileStore'));
  // Without sign profiles nothing refers to the other two stores, which saves starting two more
  // queries.
  if (records.length === 0) return [];
  const ocspProfiles = convertProfiles(await query('OCSPProfileStore'));
  const tspProfiles = convertProfiles(await query('TSPProfileStore'));
  return Promise.all(
    records.map((record) => {
      const ocsp = findProfile(ocspProfiles, record.get('OCSPProfileID'));
      const tsp = findProfile(tspProfiles, record.get('TSPProfileID'));
      return convert(record, timestampSettings(record, ocsp, tsp));
    }),
  );
}

/**
 * The type check matters when a sign profile names no id: undefined would otherwise equal the
 * missing ProfileID of an incomplete record. If several records have the same id, the last one
 * wins.
 */
const findProfile = (profiles: readonly RegistryProfile[], id?: RegistryValue): RegistryProfile | undefined =>
  profiles.findLast((profile) => typeof id === 'string' && profile.get('ProfileID') === id);

/**
 * A value of another type counts as missing, as does a profile that was not found.
 */
const textOf = (profile: RegistryProfile | undefined, name: string): string | undefined => {
  const value = profile?.get(name);
  return typeof value === 'string' ? value : undefined;
};
const switchOf = (profile: RegistryProfile | undefined, name: string): boolean | undefined => {
  const value = profile?.get(name);
  return typeof value === 'boolean' ? value : undefined;
};

/**
 * A record without values becomes an attached PEM signature of the standard CAdES-XLT1. Both
 * groups of settings come from the same timestamp settings, but the copy for CMS has no OCSP
 * address.
 */
async function convert(record: RegistryProfile, settingsCAdES: TimestampSettings): Promise<SignProfile> {
  const certificates = (name: string) => importCertsFromHex(textOf(record, name));
  return {
    profileName: textOf(record, 'ProfileName'),
    signatureStandard: textOf(record, 'SignatureType') === '1' ? 'CMS' : 'CAdES-XLT1',
    signatureEncoding: switchOf(record, 'SignP7S') ? 'DER' : 'PEM',
    signType: switchOf(record, 'Detach') ? 'detached' : 'attached',
    fileEncoding: switchOf(record, 'EncryptP7M') ? 'DER' : 'BASE-64',
    encryptionAlgorithm: getEncryptAlgorithm(textOf(record, 'EncryptAlgorithm')),
    operationSign: false,
    operationArchiving: !!switchOf(record, 'EncryptArchiveFiles') && !!switchOf(record, 'SignArchiveFiles'),
    operationEncryption: false,
    operationDecryption: false,
    isPathToSave: switchOf(record, 'SecurityControlMode'),
    operationSave: false,
    operationCopy: false,
    deleteSourceFiles: switchOf(record, 'EncryptDeleteSourceFile'),
    settingsCMS: { ...settingsCAdES, OCSP: '' },
    settingsCAdES,
    selectedPath: textOf(record, 'OutputFolder'),
    profileSaved: false,
    selectedCertificateOfSign: (await certificates('SignCertificate'))[0],
    selectedCertificatesOfEncryption: [
      ...(await certificates('EncryptCertificate')),
      ...(await certificates('RecipientsCertificates')),
    ],
  };
}

function timestampSettings(
  record: RegistryProfile,
  ocsp: RegistryProfile | undefined,
  tsp: RegistryProfile | undefined,
): TimestampSettings {
  // If the value is missing, both timestamp switches stay undefined rather than false.
  const isWanted = switchOf(record, 'IncludeSignatureTime');
  // The number is hexadecimal and holds one bit for each kind of timestamp: 1 for the signature, 2
  // for the data, 3 for both. A missing value counts as 0.
  const types = Number.parseInt(textOf(record, 'TimeStampTypes') ?? '0', 16);
  return {
    timestampOnSign: isWanted && (types & 1) !== 0,
    timestampOnData: isWanted && (types & 2) !== 0,
    TSP: textOf(tsp, 'TSAAddress'),
    OCSP: textOf(ocsp, 'OCSPAddress'),
    useProxy: switchOf(tsp, 'UseProxy'),
    proxyAdress: textOf(tsp, 'ProxyAddress'),
    proxyPort: '',
    proxyLogin: textOf(tsp, 'ProxyUserName'),
    proxyPassword: '',
  };
}

const ALGORITHMS: Readonly<Record<string, string>> = {
  '1.2.643.7.1.1.5.1.1': 'ZODE_R3412_2015_M',
  '1.2.643.7.1.1.5.2.1': 'ZODE_R3412_2015_K',
};

/**
 * A missing identifier and one that the table does not contain both give ZODE_28147.
 */
const getEncryptAlgorithm = (value = ''): string => ALGORITHMS[value] ?? 'ZODE_28147';

/**
 * Returns the certificates of a serialized store, or none if it is damaged. Each has its PEM text, because the certificate store
 * of this program may lack it.
 */
async function importCertsFromHex(certificates = ''): Promise<PkiItem[]> {
  if (!certificates) return [];
  try {
    // Buffer.from stops at the first character that is not hex, so a damaged text gives a
    // shortened store instead of an error at this point.
    const found = certStore.SSTImport(Buffer.from(certificates, 'hex'));
    const texts = membersOf(found).map((certificate) => certificate.export(DataFormat.PEM).toString());
    return (await convertX509ToCertificates(texts)) ?? [];
  } catch {
    // One failure gives up the whole store, including certificates already read from it. For the
    // signer, the first element is then undefined.
    return [];
  }
}
