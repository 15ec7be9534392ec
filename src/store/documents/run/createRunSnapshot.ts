/*
 * Gathers the input of a run from the state kept under one route. Certificates chosen directly and
 * those of chosen contacts are first joined into one list, from which both the recipients and the
 * names still to be imported are then derived. Nothing is dispatched or awaited, so all parts come
 * from the same `state`.
 */
import { addCertificates } from '../../../shared/certificates/certificateLists';
import { objectIsEmpty } from '../../../shared/objects';
import { withCurrentStatus, needsImport } from '../../certificates/withCurrentStatus';
import { selectIsForEncryption } from '../../certificates/lists';
import { DATA_PATHS } from '../../dataPaths';
import type { RootState } from '../../state';
import { imageAreaOf } from '../stamp/imageAreaOf';
import { nameOfRecipient, selectCertificatesOf, selectRecipient } from './recipients';
import { type RunSnapshot, signRoute } from './run';

/** Copies all that a run needs from its tab, as it is at this moment. */
export function createRunSnapshot(state: RootState, key: string): RunSnapshot {
  const { documents } = state;
  const route = signRoute(key);
  const settings = documents.processProps[route] ?? {};
  const { encryptCertificates = [], contacts = [] } = settings;
  // A profile without a certificate holds an empty record.
  const signer = objectIsEmpty(settings.signCertificate) ? undefined : settings.signCertificate;
  // A contact that is not found keeps its chosen record, so that it can still be named, but gets
  // no certificates and so ends up in `unreachable`. With one contact holding two certificates and
  // another not found, two certificates go on to `recipients` and one name to `unreachable`.
  const people = contacts.map((contact) => {
    const found = selectRecipient(state, contact);
    return { person: found ?? contact, certificates: found ? selectCertificatesOf(state, found) : [] };
  });
  const recipients = addCertificates(
    encryptCertificates,
    people.flatMap(({ certificates }) => certificates),
  );
  // Certificates named in `missing` stay in `recipients` too; one without a `subjectFriendlyName`
  // adds no name, so an empty `missing` does not prove that nothing needs an import.
  return {
    key,
    files: documents.uploadedForProcessFiles[route] ?? [],
    operations: documents.processOperations[route] ?? {},
    settings: { ...settings, signCertificate: signer && withCurrentStatus(state, signer) },
    isSignerMissing: signer && needsImport(state, signer),
    recipients: recipients.map((certificate) => ({
      ...withCurrentStatus(state, certificate),
      ...(!selectIsForEncryption(state, certificate) && { isNotForEncryption: true }),
    })),
    missing: recipients
      .filter((certificate) => needsImport(state, certificate))
      .flatMap((certificate) => withCurrentStatus(state, certificate).subjectFriendlyName ?? []),
    unreachable: people
      .filter(({ certificates }) => certificates.length === 0)
      .map(({ person }) => nameOfRecipient(person)),
    imageArea: imageAreaOf(documents, route),
    pathToFileStorage: DATA_PATHS.DEFAULT_DOCUMENTS_DIR,
  };
}
