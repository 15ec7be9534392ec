/*
 * Asks a web service for the parameters of its command, picks one of three certificate operations
 * by name and runs it with the given `props`. Each operation registers its method name with
 * `setMethod`, puts a question or a view before the user through `askUser`, and then replies with
 * a JSON-RPC message that carries the command's id. Import and export turn a cancelled dialog into
 * an `ApiFailure`, so the reply at their end is sent only if the user went through with it.
 */
import type { pki } from '../../../../platform/crypto';
import { utils } from '../../../../platform/crypto';
import { SECTION } from '../../../constants/sections';
import { storeForService } from '../../../shared/certificates/storeForService';
import type { PkiItem } from '../../../types/pkiItem';
import { handleCertificateImport } from '../../crypto/certStore/importCertificate';
import { categoryOf, describeCertificate, x509toObject } from '../../crypto/pkiItems';
import { failure } from '../../failure';
import { logger } from '../../journal';
import { certStore } from '../../singletons';
import { ApiFailure, CANCELED } from '../ApiFailure';
import { answerService } from '../answerService';
import { askParameters, asList, asRecord, asText, defaultDiagnostics } from '../askParameters';
import { askUser } from '../askUser';
import { checkRootCertIsMinComSvyaz } from '../getDataDiagnostics';
import { isLocal, setMethod, type Command } from '../runningCommands';

type Props = Readonly<Record<string, unknown>>;

const OPERATIONS: Readonly<Record<string, (command: Command, props: Props) => Promise<void>>> = {
  import: importCert,
  export: exportCert,
  information: informationCert,
};

/** Imports a certificate of a service, sends it certificates of the user, or shows one. */
export async function runCertificates(command: Command): Promise<void> {
  if (isLocal(command)) throw new Error('Only a web service can exchange certificates');
  const diagnostics = await defaultDiagnostics();
  const { result } = await askParameters(command, 'certificates.parameters', { diagnostics });
  const { operation, props } = asRecord(result);
  const word = asText(operation);
  // `hasOwn` keeps inherited names such as "toString" from being taken for an operation. A word
  // that is not in the table ends the command here without a reply.
  if (Object.hasOwn(OPERATIONS, word)) await OPERATIONS[word]!(command, asRecord(props));
}

const answer = (command: Command, method: string, params: object) =>
  answerService(command, JSON.stringify({ jsonrpc: '2.0', method, params: { id: command.id, ...params } }));

/**
 * Whatever goes wrong while reading the certificate becomes an `ApiFailure` under the caller's
 * method, so callers get either a usable certificate or an error.
 */
function certificateIn({ certificateBase64 }: Props, method: string): pki.Certificate {
  try {
    return x509toObject(asText(certificateBase64));
  } catch {
    throw new ApiFailure(method, 'certificateBase64 is empty');
  }
}

async function importCert(command: Command, props: Props): Promise<void> {
  const method = 'certificates.import';
  setMethod(command, method);
  const certificate = certificateIn(props, method);
  const container = utils.Csp.getContainerNameByCertificate(certificate);
  // A certificate with a key container is proposed for 'MY', whatever its category. Only without
  // one does the category decide.
  const bestStore = container ? 'MY' : categoryOf(certificate);
  const storeName = asText(asList(props.store)[0]);
  const cert = describeCertificate(certificate);
  const wish = await askUser('importCertificate', command, { cert, storeName, bestStore });
  if (wish.isCanceled) throw new ApiFailure(method, CANCELED);
  // The user's choice is not used directly: `storeForService` settles the store, and a falsy
  // result stops the command before anything is imported.
  const store = storeForService(wish.store, bestStore, cert);
  if (!store) throw new ApiFailure(method, 'certificate not import');
  handleCertificateImport(certStore, certificate, store, container);
  const title = `Импортирован сертификат. Субъект: ${certificate.subjectName}`;
  logger.info(failure({ title, service: SECTION.certificates, operation: 'Импорт сертификата' }));
  await answer(command, method, { status: 'Completed' });
}

async function exportCert(command: Command, { store, multy }: Props): Promise<void> {
  const method = 'certificates.base64';
  setMethod(command, method);
  const stores = asList(store).map(asText).filter(Boolean);
  // Empty names are already filtered out, so `['', 'Root']` offers only 'Root', while an empty
  // list falls back to 'MY'.
  const wish = { store: stores.length > 0 ? stores : ['MY'], multy: Boolean(multy) };
  const { certs, isCanceled } = await askUser('exportCertificates', command, wish);
  if (isCanceled) throw new ApiFailure(method, CANCELED);
  // `Promise.all` keeps the order of the chosen certificates. If describing one fails, the service
  // gets none of them.
  await answer(command, method, { certificates: await Promise.all(certs.map(describeExported)) });
}

/**
 * The fallbacks keep every key in the reply, because `JSON.stringify` drops properties that are
 * undefined.
 */
const describeExported = async (item: PkiItem) => ({
  certificateBase64: certStore.objectTox509(item).toString('base64'),
  hash: item.hash ?? '',
  issuerFriendlyName: item.issuerFriendlyName ?? '',
  issuerName: item.issuerName ?? '',
  notAfter: item.notAfter ?? '',
  notBefore: item.notBefore ?? '',
  rootCAMinComSvyaz: await checkRootCertIsMinComSvyaz(item),
  subjectFriendlyName: item.subjectFriendlyName ?? '',
  subjectName: item.subjectName ?? '',
  status: item.status ?? false,
  serial: item.serial ?? '',
  x509: item.x509 ?? '',
});

async function informationCert(command: Command, props: Props): Promise<void> {
  const method = 'certificates.information';
  setMethod(command, method);
  // The certificate is read before the user is asked, so an unreadable one never opens the view.
  // What the view returns is ignored.
  await askUser('showCertificate', command, { cert: describeCertificate(certificateIn(props, method)) });
  await answer(command, method, { status: 'Completed' });
}
