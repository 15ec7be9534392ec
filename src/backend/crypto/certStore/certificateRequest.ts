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
import { beforeLastExtension, cleanFileName, flushNames, writeNewFile } from '../../files';
import { findRequestFile } from '../findRequestFile';
import { friendlyNameOf } from '../keyContainers';
import { expectProvider, PROVIDER_NAME, PROVIDER_TYPE } from '../provider';
import type { CertStore } from './CertStore';
import { reported } from './reported';
import { requestFileName } from './requestFileName';

const ALGORITHMS = ['zode2012-256', 'zode2012-512'];
/** The store lists requests as certificates, which are good for nothing else. */
const REQUEST_SECONDS = 60;
const SELF_SIGNED_SECONDS = 365 * 24 * 60 * 60;

/**
 * Makes a key pair in a new container, and with it a request to an authority or a certificate that signs itself. Gives
 * that certificate, or the short-lived one under which the store lists the request. The user's folder gets its copy from
 * `copyRequest`.
 */
export function certificateRequest(certStore: CertStore, params: CertificateRequestParams): pki.Certificate {
  const operation = { title: 'Не удалось создать сертификат ', operation: 'Создание сертификата' };
  return reported('certificateRequest', operation, () => {
    expectProvider();
    const request = aRequest(params);
    return withNewKey(certStore, request.containerName, () =>
      params.selfSigned ? installSelfSigned(certStore, request) : saveRequest(certStore, request),
    );
  });
}

/** Puts the file of a request, by the certificate under which it is listed, into a folder as well. */
export async function copyRequest(certificate: pki.Certificate, folder: string): Promise<void> {
  try {
    const request = await readFile(await findRequestFile(certificate));
    const name = requestFileName(certificate);
    const write = (as: string) => writeNewFile(join(folder, as), request, beforeLastExtension);
    // Memory sticks take no quotation marks, and most firms have some in their names.
    await write(name).catch(() => write(cleanFileName(name)));
    await flushNames(folder);
  } catch (cause) {
    // The key is made and the request is listed: nobody has to begin anew.
    const text = `Запрос создан, но не сохранён в папке ${folder}: ${messageOf(cause)}`;
    throw failure({ title: 'Не удалось сохранить копию запроса', text });
  }
}

/** A key that nobody has heard of is not left behind: the next try may use the same name. */
function withNewKey<T>(certStore: CertStore, containerName: string, work: () => T): T {
  const wasTaken = certStore.isContainerTaken(containerName);
  try {
    return work();
  } catch (error) {
    if (!wasTaken && certStore.isContainerTaken(containerName)) {
      // The store may list what it has failed to make safe on the disk.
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

/** An extension without a value is left out. */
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
    // Joined by these two characters, not by a line end.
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
