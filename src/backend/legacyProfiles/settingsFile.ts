/*
 * Reads the JSON settings of the previous generation and maps each profile to a `SignProfile`. The
 * text is parsed with `asText`, so numbers arrive as text, and each entry then goes through
 * `convert`, which takes the timestamp settings from `timestampSettings` and the certificates from
 * `findCertificate`. Errors are reported instead of being thrown: a failure within one profile
 * costs only that profile, while a failure to read or parse the file leaves the list empty.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { OSTREL_DIR } from '../../constants/paths';
import { SECTION } from '../../constants/sections';
import { isSwitchedOn } from '../../shared/isSwitchedOn';
import type { PkiItem, StoreCategory } from '../../types/pkiItem';
import type { TimestampSettings } from '../../types/processing';
import type { SignProfile } from '../../types/signProfile';
import { convertCertIdToFilterParams } from '../converters';
import { certificateCompleter } from '../crypto/completeCertificates';
import { report } from '../report';

/** A profile in the settings file of the previous generation, with the properties that are imported. */
interface EarlierProfile {
  readonly name?: string;
  readonly outfolder?: string;
  readonly sign: {
    /**
     * If it is missing or empty, `convert` uses "CMS".
     */
    readonly standard?: string;
    readonly encoding?: string;
    readonly detached?: boolean;
    /** The certificate's id. */
    readonly signer?: string;
    readonly timestamp_on_sign?: boolean;
    readonly timestamp_on_data?: boolean;
    readonly separateArchivesForSignResults?: boolean;
    readonly isAddStampToPdf?: boolean;
  };
  readonly tsp: {
    readonly url?: string;
    readonly use_proxy?: boolean;
    readonly proxy_url?: string;
    /**
     * A port written as the number 3128 arrives as "3128", because `asText` converts it during
     * parsing.
     */
    readonly proxy_port?: string;
    readonly proxy_login?: string;
    readonly proxy_password?: string;
  };
  readonly ocsp: { readonly url?: string };
  readonly encrypt: {
    readonly encoding?: string;
    readonly algorithm?: string;
    readonly delete?: boolean;
    readonly recipients: readonly { readonly certId: string }[];
  };
  readonly operations: {
    readonly signing_operation?: boolean;
    readonly archivation_operation?: boolean;
    readonly encryption_operation?: boolean;
    /**
     * Becomes `operationDecryption` in the new profile.
     */
    readonly reverse_operations?: boolean;
    readonly save_result_to_folder?: boolean;
    readonly saveToDocuments?: boolean;
    readonly save_copy_to_documents?: boolean;
  };
}

/** Converts numbers to texts: if a name were a number, the window would fail to show any profile. */
const asText = (_: string, value: unknown): unknown => (typeof value === 'number' ? String(value) : value);

const SETTINGS_FILE = join(OSTREL_DIR, 'Quorvex ZODE', 'settings.json');

const IMPORT = { service: SECTION.documents, operation: 'Импорт профилей подписи' };

/**
 * Reads the sign profiles of the previous generation. The import happens only once, so a broken profile must not prevent that of
 * the others.
 */
export async function getQuorvexZode2Profiles(): Promise<SignProfile[]> {
  const profiles: SignProfile[] = [];
  try {
    const text = await readFile(SETTINGS_FILE, 'utf8');
    // The cast checks nothing. If `settings` is missing or is not a list, the loop below throws,
    // and the outer `catch` reports it.
    const { settings } = JSON.parse(text, asText) as { settings: EarlierProfile[] };
    for (const profile of settings)
      try {
        // `convert` reads nested sections without checks, so a profile that lacks `sign` or
        // `encrypt`, for example, throws here and is skipped, and the loop goes on.
        profiles.push(convert(profile));
      } catch (error) {
        // An entry can be null in the JSON, and then `convert` throws. Without `?.` this line
        // would throw as well, and the outer `catch` would end the import of the remaining
        // profiles.
        const title = `Не удалось импортировать профиль подписи «${profile?.name ?? ''}»`;
        report(error, { ...IMPORT, title });
      }
  } catch (error) {
    // A missing file only means that there is nothing to import, so it is not reported. Invalid
    // JSON or a file that cannot be read is.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      report(error, { ...IMPORT, title: 'Не удалось импортировать профили подписи' });
  }
  return profiles;
}

function convert(profile: EarlierProfile): SignProfile {
  const { sign, encrypt, operations } = profile;
  const settingsCAdES = timestampSettings(profile);
  // Any encoding other than exactly "DER" becomes PEM. The CMS settings are a copy of the CAdES
  // ones that differs only in `OCSP`. Without a signer the signing certificate is an empty object,
  // but `recipients` must be a list, or else the whole profile fails.
  return {
    profileName: profile.name,
    signatureStandard: sign.standard || 'CMS',
    signatureEncoding: sign.encoding === 'DER' ? 'DER' : 'PEM',
    signType: isSwitchedOn(sign.detached) ? 'detached' : 'attached',
    signatureExtension: 'sig',
    fileEncoding: encrypt.encoding,
    encryptionAlgorithm: encrypt.algorithm,
    operationSign: operations.signing_operation,
    operationArchiving: operations.archivation_operation,
    operationEncryption: operations.encryption_operation,
    operationDecryption: operations.reverse_operations,
    isPathToSave: operations.save_result_to_folder,
    operationSave: operations.saveToDocuments,
    operationCopy: operations.save_copy_to_documents,
    deleteSourceFiles: encrypt.delete,
    settingsCMS: { ...settingsCAdES, OCSP: '' },
    settingsCAdES,
    selectedPath: profile.outfolder,
    profileSaved: false,
    selectedCertificateOfSign: sign.signer ? findCertificate(sign.signer) : {},
    selectedCertificatesOfEncryption: encrypt.recipients.map(({ certId }) => findCertificate(certId)),
    separateArchivesForSignResults: sign.separateArchivesForSignResults,
    isAddStampToPdf: sign.isAddStampToPdf,
  };
}

/**
 * `tsp` and `ocsp` must be present, even if they are empty objects: reading `url` of a missing
 * section throws, and the profile is not imported. Missing properties within them just stay
 * undefined.
 */
const timestampSettings = ({ sign, tsp, ocsp }: EarlierProfile): TimestampSettings => ({
  timestampOnSign: sign.timestamp_on_sign,
  timestampOnData: sign.timestamp_on_data,
  TSP: tsp.url,
  OCSP: ocsp.url,
  useProxy: tsp.use_proxy,
  proxyAdress: tsp.proxy_url,
  proxyPort: tsp.proxy_port,
  proxyLogin: tsp.proxy_login,
  proxyPassword: tsp.proxy_password,
});

/**
 * Returns the certificate with this id. At the first start the store is empty: then the result only has the hash, by which the
 * certificate is found once it is imported.
 */
function findCertificate(id: string): PkiItem {
  // The id yields a list of categories, of which only the first is used.
  const { category, hash } = convertCertIdToFilterParams(id);
  const complete = certificateCompleter();
  return complete({
    type: 'CERTIFICATE',
    provider: 'CRYPTOPRO',
    category: category[0] as StoreCategory,
    hash,
    id,
  });
}
