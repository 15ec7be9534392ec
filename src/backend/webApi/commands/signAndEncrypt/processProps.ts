import type { ProcessSettings } from '../../../../types/documents';
import type { PkiItem } from '../../../../types/pkiItem';
import type { TimestampSettings } from '../../../../types/processing';
import {
  convertCertificateToPkiItem,
  convertX509ToCertificates,
  x509toObject,
} from '../../../crypto/pkiItems';
import { certStore, dataBase } from '../../../singletons';
import { asList, asRecord, asText } from '../../askParameters';
import type { Command } from '../../runningCommands';
import { reportToUser } from '../../reportToUser';

/** Encryption algorithms by the number that services use for them. */
const ALGORITHMS: Readonly<Record<string, string>> = {
  0: 'ZODE_28147',
  1: 'ZODE_R3412_2015_M',
  2: 'ZODE_R3412_2015_K',
};

/** Returns only those settings of the tab that the command specifies. */
export async function processProps(
  extra: Readonly<Record<string, unknown>>,
  pathToSaveFile: string,
): Promise<ProcessSettings> {
  const timestamps = getTimestampSettings(extra);
  const settings: ProcessSettings = {
    signatureStandard: asText(extra.signStandart) || undefined,
    signatureEncoding: choice(extra.signEncoding, 'DER', 'PEM'),
    signType: choice(extra.signType, 'detached', 'attached'),
    signatureExtension: asText(extra.signatureExtension) || undefined,
    fileEncoding: choice(extra.encryptEncoding, 'DER', 'BASE-64'),
    encryptionAlgorithm: ALGORITHMS[asText(extra.encryptAlgorithm)],
    settingsCMS: timestamps,
    settingsCAdES: timestamps,
    pathToSaveFile: pathToSaveFile || undefined,
    signCertificate: await convertExtraSignCertificate(extra.signCertificate),
    // Rejects if a certificate cannot be read, or else this recipient would be left out silently.
    encryptCertificates: await convertX509ToCertificates(asList(extra.encryptCertificates).map(asText)),
  };
  return Object.fromEntries(Object.entries(settings).filter(([, value]) => value !== undefined));
}

/** Returns the initial settings of the tab for what the command does not specify. Some are the user's choice for this service. */
export async function proposedProps({ hostname }: Command): Promise<ProcessSettings> {
  const service = (await dataBase.getTrustedService()).find(({ name }) => name === hostname);
  return {
    signatureEncoding: 'PEM',
    signType: 'attached',
    signatureExtension: 'sig',
    fileEncoding: 'BASE-64',
    encryptionAlgorithm: ALGORITHMS[0],
    resultFilesCreateCopy: service?.archivedCopy ?? false,
    signCertificate: service?.signCertificate ?? undefined,
  };
}

const choice = <T>(given: unknown, on: T, off: T): T | undefined => {
  if (given === undefined || given === null) return undefined;
  return given ? on : off;
};

/** Only the text "True" switches a time stamp on. Any other text switches it off, but still counts as a setting. */
function getTimestampSettings(extra: Readonly<Record<string, unknown>>): TimestampSettings | undefined {
  const { timestampOnSign, timestampOnData, tspURL, ocspURL } = extra;
  if (!timestampOnSign && !timestampOnData) return undefined;
  return {
    timestampOnSign: timestampOnSign === 'True',
    timestampOnData: timestampOnData === 'True',
    TSP: asText(tspURL),
    OCSP: asText(ocspURL),
    useProxy: false,
    proxyAdress: '',
    proxyPort: '',
    proxyLogin: '',
    proxyPassword: '',
  };
}

/** Finds the signing certificate that the command specifies. If there is an error, the user is notified and can choose one. */
async function convertExtraSignCertificate(given: unknown): Promise<PkiItem | undefined> {
  const { x509, serial, issuerName, hash } = asRecord(given);
  const isText = Boolean(x509);
  if (!isText && !(serial && issuerName) && !hash) return undefined;
  try {
    if (isText) return await describe(x509toObject(asText(x509)).thumbprint, asText(x509));
    const filter =
      serial && issuerName
        ? { serial: asText(serial), issuerName: asText(issuerName) }
        : { hash: asText(hash) };
    const [found] = certStore.find({ type: ['CERTIFICATE'], ...filter });
    if (!found) throw new Error('В хранилище нет этого сертификата');
    return await describe(found.hash ?? '');
  } catch (error) {
    const title = isText ? 'Не удалось конвертировать сертификат' : 'Не удалось найти сертификат';
    reportToUser(error, { title, operation: 'Конвертация сертификата подписи' });
    return undefined;
  }
}

/** Prefers the stored certificate, because only the store knows whether it has a private key. */
async function describe(hash: string, x509?: string): Promise<PkiItem> {
  const stored = certStore.find({ type: ['CERTIFICATE'], hash });
  const best = stored.find(({ category }) => category === 'MY') ?? stored[0];
  const certificate = best ? certStore.getCertificate(best) : x509toObject(x509 ?? '');
  const described = await convertCertificateToPkiItem(certificate, true);
  const { status, reason } = described;
  return { ...described, ...best, status, reason };
}
