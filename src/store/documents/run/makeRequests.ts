import type { BatchSettings, ProcessFileRequest, ProcessOperations } from '../../../types/batches';
import type { DocumentFileEntry } from '../../../types/documents';
import type { FileFacts } from '../../../types/fileInfo';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import { emptyTimestampSettings } from '../../../shared/certificates/emptyTimestampSettings';
import { isSignatureFile } from '../signatureVerdict';
import { runFolder, type RunSnapshot } from './run';

const batchSettings = ({
  key,
  signedDocuments,
  operations,
  settings,
  recipients,
  checkedMCHD,
  pathToFileStorage,
}: RunSnapshot): BatchSettings => ({
  processOperations: operations,
  signCert: settings.signCertificate,
  encryptCerts: recipients,
  tmpDirName: runFolder(key),
  selectedPath: settings.pathToSaveFile ?? '',
  pathCopy: settings.resultFilesCreateCopy ? pathToFileStorage : '',
  deleteSourceFiles: Boolean(operations.encrypt && settings.deleteSourceFiles),
  signedDocuments,
  separateArchivesForSignResults: settings.separateArchivesForSignResults,
  pathToMCHD: settings.MCHD?.fileInfo.path,
  pathsToMCHDSigns: settings.MCHDSigns?.map(({ path }) => path),
  checkedMCHD,
});

/** Returns the digest of the signed document, from the first valid signature. */
const digestIn = ({ signProps }: DocumentFileEntry): string | undefined =>
  signProps?.find(({ contentDigest }) => contentDigest)?.contentDigest;

/**
 * Returns the file that must not have changed since the user confirmed it, or else its processing fails. If a signature is added
 * to a signature file, that is only the signed document, because other people may add their signatures in the meantime. If
 * neither that document nor its digest is known, it is the signature file itself.
 */
function confirmedOf(file: DocumentFileEntry, { sign }: ProcessOperations): FileFacts | undefined {
  const { path, size, mtime, signProps: [signer] = [] } = file;
  const document = signer?.checkedFiles?.find((checked) => checked.path === signer.originalFile);
  if (sign && isSignatureFile(file) && (document || digestIn(file))) return document;
  return mtime ? { path, size, mtime } : undefined;
}

/**
 * Returns one request for each file. `stamp` is the drawn stamp; without it, no page is stamped. Settings of the whole run are
 * only in the first request, because thousands of copies would freeze the window.
 */
export function makeRequests(order: RunSnapshot, stamp?: StampAreaSettings): ProcessFileRequest[] {
  const { key, files, operations, settings } = order;
  return files.map((file, place) => ({
    ...(place === 0 ? { ...batchSettings(order), imageArea: stamp } : { processOperations: operations }),
    filePath: file.path,
    confirmed: confirmedOf(file, operations),
    callbackChannel: `${key}/${place}`,
    isAddStampToPdf: stamp !== undefined,
    signParams: {
      signatureStandard: settings.signatureStandard ?? 'CAdES-BES',
      signatureEncoding: settings.signatureEncoding ?? 'DER',
      signatureExtension: settings.signatureExtension ?? 'sig',
      signType: settings.signType ?? 'attached',
      settingsCMS: settings.settingsCMS ?? emptyTimestampSettings(),
      settingsCAdES: settings.settingsCAdES ?? emptyTimestampSettings(),
      originalFile: file.signProps?.[0]?.originalFile,
      contentDigest: digestIn(file),
    },
    encryptParams: {
      fileEncoding: settings.fileEncoding,
      encryptionAlgorithm: settings.encryptionAlgorithm,
    },
  }));
}
