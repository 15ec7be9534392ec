import { objectIsEmpty } from '../../../shared/objects';
import { asKnownNow } from '../../certificates/asKnownNow';
import { DATA_PATHS } from '../../dataPaths';
import type { RootState } from '../../state';
import { imageAreaOf } from '../stamp/imageAreaOf';
import { type RunOrder, signRoute } from './run';

/** Copies all that a run needs from its tab, as it is at this moment. */
export function makeOrder(state: RootState, key: string): RunOrder {
  const { documents } = state;
  const route = signRoute(key);
  const settings = documents.processProps[route] ?? {};
  const { signCertificate, encryptCertificates } = settings;
  return {
    key,
    files: documents.uploadedForProcessFiles[route] ?? [],
    operations: documents.processOperations[route] ?? {},
    settings: {
      ...settings,
      // A profile without a certificate holds an empty record.
      signCertificate:
        signCertificate && !objectIsEmpty(signCertificate) ? asKnownNow(state, signCertificate) : undefined,
      encryptCertificates: encryptCertificates?.map((certificate) => asKnownNow(state, certificate)),
    },
    imageArea: imageAreaOf(documents, route),
    pathToFileStorage: DATA_PATHS.DEFAULT_DOCUMENTS_DIR,
  };
}
