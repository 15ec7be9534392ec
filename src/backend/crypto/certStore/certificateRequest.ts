import { existsSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pki, utils } from '../../../../platform/crypto';
import { description2oid } from '../../../constants/certificateNames';
import { DEFAULT_REQUESTS_DIR } from '../../../constants/paths';
import { uuidv4 } from '../../../shared/uuidv4';
import type {
  CertificateKeyParams,
  CertificateRequestParams,
  ExtendedKeyUsageName,
  KeyUsageName,
} from '../../../types/certificates';
import { randomSerial } from '../../converters';
import { failure, messageOf } from '../../failure';
import { beforeLastExtension, cleanFileName, flushFolder, writeNewFile } from '../../files';
import { findRequestFile } from '../findRequestFile';
import { friendlyNameOf } from '../keyContainers';
import { expectProvider, PROVIDER_NAME, PROVIDER_TYPE } from '../provider';
import type { CertStore } from './CertStore';
import { withErrorRecord } from './withErrorRecord';
import { requestFileName } from './requestFileName';

const ALGORITHMS = ['zode2012-256', 'zode2012-512'];
/**
 * Validity of the placeholder certificate under which the store lists a certificate request. Short, because this certificate has
 * no other use.
 */
const REQUEST_SECONDS = 60;
const SELF_SIGNED_SECONDS = 365 * 24 * 60 * 60;

/**
 * Creates a key pair, and for it a self-signed certificate or a certificate request. The store lists a request under a
 * placeholder certificate, which is returned. Call `copyRequest` to save the request in a folder of the user.
 */
export function certificateRequest(certStore: CertStore, params: CertificateRequestParams): pki.Certificate {
  const operation = { title: 'Не удалось создать сертификат ', operation: 'Создание сертификата' };
  return withErrorRecord('certificateRequest', operation, () => {
    expectProvider();
    const request = aRequest(params);
    return withNewKey(certStore, request.containerName, () =>
      params.selfSigned ? installSelfSigned(certStore, request) : saveRequest(certStore, request),
    );
  });
}

/**
 * Copies the file of a certificate request to a folder. `certificate` is the placeholder that represents the request in the
 * store.
 */
export async function copyRequest(certificate: pki.Certificate, folder: string): Promise<void> {
  try {
    const request = await readFile(await findRequestFile(certificate));
    const name = requestFileName(certificate);
    const write = (as: string) => writeNewFile(join(folder, as), request, beforeLastExtension);
    // Most company names contain quotation marks, which memory sticks do not allow in file names. Then try a name without them.
    await write(name).catch(() => write(cleanFileName(name)));
    await flushFolder(folder);
  } catch (cause) {
    // Tell the user that the request exists. Otherwise they would create another one.
    const text = `Запрос создан, но не сохранён в папке ${folder}: ${messageOf(cause)}`;
    throw failure({ title: 'Не удалось сохранить копию запроса', text });
  }
}

/** Deletes the new key container if `work` fails, so that the user can try again with the same name. */
function withNewKey<T>(certStore: CertStore, containerName: string, work: () => T): T {
  const wasTaken = certStore.isContainerTaken(containerName);
  try {
    return work();
  } catch (error) {
    if (!wasTaken && certStore.isContainerTaken(containerName)) {
      // The store may already contain the certificate, even if saving it to disk has failed.
      const listed = certStore.find({ category: ['MY', 'Request'] });
      for (const item of listed.filter(({ key }) => key && friendlyNameOf(key) === containerName)) {
        certStore.removeCertificate(item);
      }
      utils.Csp.deleteContainer(containerName, PROVIDER_TYPE);
    }
    throw error;
  }
}

function aRequest({ certificateRequests, CRKeyParametres: key }: CertificateRequestParams) {
  const algorithm = key.algorithm || 'zode2012-256';
  if (!ALGORITHMS.includes(algorithm)) throw new Error(`Неизвестный алгоритм ключа «${algorithm}»`);
  const subject = Object.entries(certificateRequests)
    .filter(([, value]) => value.trim())
    .map(([name, value]) => ({ type: name.split('.', 1)[0]!.replaceAll('_', '.'), value }));
  if (subject.length === 0) throw new Error('Не указано имя владельца сертификата');
  const request = new pki.CertificationRequest();
  request.subject = subject;
  request.version = 0;
  request.extensions = extensionsOf(key);
  request.pubKeyAlgorithm = algorithm;
  request.containerName = key.containerName?.trim() || uuidv4();
  request.exportableFlag = key.export ?? false;
  return request;
}

function saveRequest(certStore: CertStore, request: pki.CertificationRequest): pki.Certificate {
  const certificate = request.toCertificate(REQUEST_SECONDS, String(randomSerial()));
  const path = freePath(join(DEFAULT_REQUESTS_DIR, requestFileName(certificate)));
  try {
    request.save(path);
    certStore.add(certificate, 'Request');
    return certificate;
  } catch (error) {
    rmSync(path, { force: true });
    throw error;
  }
}

function freePath(path: string): string {
  let count = 0;
  while (existsSync(beforeLastExtension(path, count))) count++;
  return beforeLastExtension(path, count);
}

function installSelfSigned(certStore: CertStore, request: pki.CertificationRequest): pki.Certificate {
  const certificate = request.toCertificate(SELF_SIGNED_SECONDS, String(randomSerial()));
  if (process.platform === 'win32') certStore.add(certificate, 'ROOT');
  utils.Csp.installCertificateToContainer(certificate, request.containerName, PROVIDER_TYPE);
  utils.Csp.installCertificateFromContainer(request.containerName, PROVIDER_TYPE, PROVIDER_NAME);
  return certificate;
}

const KEY_USAGES: readonly KeyUsageName[] = [
  'cRLSign',
  'dataEncipherment',
  'decipherOnly',
  'digitalSignature',
  'encipherOnly',
  'keyAgreement',
  'keyCertSign',
  'keyEncipherment',
  'nonRepudiation',
];

const EXTENDED_KEY_USAGES: readonly ExtendedKeyUsageName[] = [
  '1_3_6_1_5_5_7_3_1',
  '1_3_6_1_5_5_7_3_2',
  '1_3_6_1_5_5_7_3_3',
  '1_3_6_1_5_5_7_3_4',
];

/** Extensions without a value are left out. */
function extensionsOf(key: CertificateKeyParams): pki.ExtensionCollection {
  const usages = KEY_USAGES.filter((name) => key[name]);
  const { issuerSignTool_1, issuerSignTool_2, issuerSignTool_3, issuerSignTool_4 } = key;
  const issuerTool = [issuerSignTool_1, issuerSignTool_2, issuerSignTool_3, issuerSignTool_4];
  const values = {
    keyUsage: usages.length > 0 && ['critical', ...usages].join(','),
    extendedKeyUsage: EXTENDED_KEY_USAGES.filter((name) => key[name])
      .map((name) => name.replaceAll('_', '.'))
      .join(','),
    identificationKind: key.identificationKind !== '4' && key.identificationKind,
    subjectAltName: key.subjectAltName,
    certificatePolicies: key.certificatePolicies && description2oid(key.certificatePolicies),
    subjectSignTool: key.subjectSignTool,
    // `pki.Extension` expects the four lines as one text, separated by a backslash and the letter "n" instead of line breaks.
    issuerSignTool: issuerTool.every(Boolean) && issuerTool.join('\\n'),
    privateKeyUsagePeriod: key.privateKeyUsagePeriod && secondsUntil(key.privateKeyUsagePeriod),
  };
  const extensions = new pki.ExtensionCollection();
  for (const [name, value] of Object.entries(values)) {
    if (value) extensions.push(new pki.Extension(new pki.Oid(name), value));
  }
  return extensions;
}

const secondsUntil = (localTime: string): string =>
  String((new Date(localTime).getTime() - Date.now()) / 1000);
