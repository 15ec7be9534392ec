import type { BatchSettings, ProcessFileRequest } from '../../../types/batches';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import { emptyTimestampSettings } from '../../../shared/emptyTimestampSettings';
import { runFolder, type RunOrder } from './run';

const batchSettings = ({ key, operations, settings, pathToFileStorage }: RunOrder): BatchSettings => ({
  processOperations: operations,
  signCert: settings.signCertificate,
  encryptCerts: settings.encryptCertificates,
  tmpDirName: runFolder(key),
  selectedPath: settings.pathToSaveFile ?? '',
  pathCopy: settings.resultFilesCreateCopy ? pathToFileStorage : '',
  deleteSourceFiles: Boolean(operations.encrypt && settings.deleteSourceFiles),
  separateArchivesForSignResults: settings.separateArchivesForSignResults,
  pathToMCHD: settings.MCHD?.fileInfo.path,
  pathsToMCHDSigns: settings.MCHDSigns?.map(({ path }) => path),
});

/**
 * One request for each file. `stamp` is the drawn stamp; without it no page gets any. What holds for all files goes with the
 * first one alone: thousands of copies would stop the window for a moment.
 */
export function makeRequests(order: RunOrder, stamp?: StampAreaSettings): ProcessFileRequest[] {
  const { key, files, operations, settings } = order;
  return files.map((file, place) => ({
    ...(place === 0 ? { ...batchSettings(order), imageArea: stamp } : { processOperations: operations }),
    filePath: file.path,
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
    },
    encryptParams: {
      fileEncoding: settings.fileEncoding,
      encryptionAlgorithm: settings.encryptionAlgorithm,
    },
  }));
}
