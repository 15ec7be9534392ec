import type { ProcessFileRequest } from '../../../types/batches';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import { emptyTimestampSettings } from '../../signProfiles/defaultProfile';
import { runFolder, type RunOrder } from './run';

/** One request for each file. `stamp` is the drawn stamp; without it no page gets any. */
export function makeRequests(order: RunOrder, stamp?: StampAreaSettings): ProcessFileRequest[] {
  const { key, files, operations, settings } = order;
  return files.map((file, place) => ({
    filePath: file.path,
    callbackChannel: `${key}/${place}`,
    processOperations: operations,
    signCert: settings.signCertificate,
    encryptCerts: settings.encryptCertificates,
    tmpDirName: runFolder(key),
    selectedPath: settings.pathToSaveFile ?? '',
    pathCopy: settings.resultFilesCreateCopy ? order.pathToFileStorage : '',
    deleteSourceFiles: Boolean(operations.encrypt && settings.deleteSourceFiles),
    separateArchivesForSignResults: settings.separateArchivesForSignResults,
    pathToMCHD: settings.MCHD?.fileInfo.path,
    pathsToMCHDSigns: settings.MCHDSigns?.map(({ path }) => path),
    isAddStampToPdf: stamp !== undefined,
    // The picture holds for all files: sent with each of them it would stop the window for seconds.
    imageArea: place === 0 ? stamp : undefined,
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
