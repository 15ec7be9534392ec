import { causeInWords } from '../../../shared/text/causeInWords';
import {
  addCertificates,
  isSameCertificate,
  withoutCertificates,
} from '../../../shared/certificates/certificateLists';
import { isPast } from '../../../shared/text/isPast';
import { withFullStop } from '../../../shared/text/withFullStop';
import type { PowerOfAttorney, RowSignProps } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { FileFacts } from '../../../types/fileInfo';
import type { PkiItem } from '../../../types/pkiItem';
import { withStatusOrImportHint, withCurrentStatus } from '../../certificates/withCurrentStatus';
import { checkCertificatesOnce, maySignNow } from '../../certificates/checkCertificates';
import { type Agreement, isAgreed } from '../../requests/agreements';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk, RootState } from '../../state';
import type { DocumentList } from '../documentsState';
import { faultOfSigns, hasAttorneyExpired, parseAttorney, settleAttorneySign } from '../powerOfAttorney';
import { decidingSigner, signatureVerdict } from '../signatureVerdict';
import { nameWithReason, selectMissingOf, selectRecipient } from './recipients';
import type { RunSnapshot } from './run';
import type { RunWarnings } from './warnings';

/** Choices that the user made on the tab, which has already asked about problems with them. */
interface Questioned {
  readonly isAttorneyChosen?: boolean;
  readonly certificates: readonly PkiItem[];
}

export const selectQuestioned = (state: RootState, route: string): Questioned => ({
  isAttorneyChosen: state.documents.selectedSignDocumentsInSignMaster[route]?.MCHD,
  certificates: selectTakenDespite(state, route),
});

/** Certificates that the user has chosen on the tab although they were not valid. */
function selectTakenDespite({ documents }: RootState, route: string): readonly PkiItem[] {
  const { signCertificate, encryptCertificates = [] } = documents.processProps[route] ?? {};
  const byHand = documents.selectedSignDocumentsInSignMaster[route];
  return [
    ...(byHand?.signCertificate && signCertificate ? [signCertificate] : []),
    ...(byHand?.encryptionCertificate ? encryptCertificates : []),
    // Leaves out certificates with an unknown revocation status: the tab did not ask about them, and they may be revoked by now.
  ].filter(({ status, isUnproven }) => status === false && !isUnproven);
}

/** Returns size and time of a power of attorney and its signatures before they were read, so that later changes are noticed. */
const factsOf = (attorney: PowerOfAttorney | undefined, signs: DocumentList): FileFacts[] =>
  [
    ...(attorney ? [attorney.fileInfo] : []),
    ...signs.flatMap(({ signProps }) => signProps?.[0]?.checkedFiles ?? []),
  ].map(({ path, size, mtime }) => ({ path, size, mtime }));

/** Returns the title of an error, followed by its cause. */
function inWords(error: ErrorMsg): string {
  const { title = '' } = error;
  const cause = causeInWords(error);
  return cause && cause !== title ? `${withFullStop(title)} ${withFullStop(cause)}` : title;
}

interface CheckedAttorney {
  readonly faults: readonly string[];
  readonly checkedMCHD: readonly FileFacts[];
  /** Stored if the user continues in spite of the faults, so that the question is not repeated. */
  readonly agreement?: Agreement;
}

/** Whether the only problem is that the certificate of the signer has expired. */
const isOnlyExpired = ({ isValidSign, certs = [] }: RowSignProps): boolean =>
  isValidSign === true &&
  certs[0]?.notAfter !== undefined &&
  isPast(certs[0].notAfter) &&
  !certs.some(({ isRevoked }) => isRevoked);

/** What is wrong with a power of attorney and the signatures under it. */
async function checkAttorney(
  { fileInfo: { path } }: PowerOfAttorney,
  chosenSigns: DocumentList,
): Promise<CheckedAttorney> {
  const { data = [], errorMsgs = [] } = await requestMain('getMCHDFileProps', { pathToMCHD: path }).catch(
    (errors: ErrorMsg[]) => ({ data: [], errorMsgs: errors }),
  );
  const [attorney] = data.map(parseAttorney);
  const signs = await Promise.all(chosenSigns.map((sign) => settleAttorneySign(path, sign)));
  const checkedMCHD = factsOf(attorney, signs);
  const doubted = signs.flatMap(({ signProps = [] }) =>
    signatureVerdict(signProps) === 'valid' ? [] : (decidingSigner(signProps) ?? []),
  );
  const reasons = [...new Set(doubted.flatMap(({ reason }) => (reason ? withFullStop(reason) : [])))];
  const agreement: Agreement | undefined =
    doubted.length > 0 && doubted.every(isOnlyExpired)
      ? ['attorneyExpired', JSON.stringify(checkedMCHD), ...reasons]
      : undefined;
  const signFault = faultOfSigns(signs);
  const faults = [
    ...(attorney ? [] : errorMsgs.map(inWords)),
    ...(attorney && hasAttorneyExpired(attorney) ? ['Срок действия доверенности истёк.'] : []),
    ...(attorney && !attorney.xsdObject ? ['Не удалось определить вид доверенности.'] : []),
    ...(signFault && !(agreement && (await isAgreed(agreement))) ? [signFault, ...reasons] : []),
  ];
  return { faults, checkedMCHD, agreement };
}

/**
 * Checks the power of attorney. If the user was already asked about it on the tab, returns faults only if its files have changed
 * since, or if one of its signatures has become invalid.
 */
async function checkUnlessAsked(
  { operations, settings: { MCHD, MCHDSigns = [] } }: RunSnapshot,
  isAsked = false,
): Promise<Partial<CheckedAttorney>> {
  if (!MCHD || !operations.sign) return {};
  const checkedMCHD = factsOf(MCHD, MCHDSigns);
  const isSame = async () => (await invokeBackend('findChangedFiles', { files: checkedMCHD })).length === 0;
  if (!isAsked || !(await isSame())) return checkAttorney(MCHD, MCHDSigns);
  if (faultOfSigns(MCHDSigns)) return { checkedMCHD };
  const signs = await Promise.all(MCHDSigns.map((sign) => settleAttorneySign(MCHD.fileInfo.path, sign)));
  const fault = faultOfSigns(signs.filter(({ signProps }) => signatureVerdict(signProps) === 'broken'));
  return { checkedMCHD, faults: fault ? [fault] : [] };
}

/** Whether the source files will be deleted and the user has no key to decrypt the results. */
const losesSources = (
  { certificate }: RootState,
  { operations, settings, recipients = [] }: RunSnapshot,
): boolean =>
  Boolean(operations.encrypt && settings.deleteSourceFiles) &&
  !certificate.userCertsList.some(
    (own) => own.key && recipients.some((recipient) => isSameCertificate(own, recipient)),
  );

/** Maximum number of recipients that the question names. */
const MOST_NAMED = 3;

/** Adds the names of the affected recipients, because the dialog hides the list of recipients. */
function faultWithNames(fault: string, bad: readonly PkiItem[]): readonly string[] {
  if (bad.length === 0) return [];
  const named = bad.slice(0, MOST_NAMED).map(nameWithReason);
  return [fault, ...named, ...(bad.length > MOST_NAMED ? [`Всего таких сертификатов: ${bad.length}.`] : [])];
}

/** Certificates of chosen contacts that have to be imported before files can be encrypted for them. */
function selectMissing(state: RootState, { settings, recipients = [] }: RunSnapshot): readonly PkiItem[] {
  const people = settings.contacts?.flatMap((chosen) => selectRecipient(state, chosen) ?? []) ?? [];
  const missing = people.flatMap((contact) => selectMissingOf(state, contact));
  return withoutCertificates(addCertificates([], missing), recipients);
}

interface Findings {
  readonly warnings: RunWarnings;
  /** The power of attorney and its signatures, as they were when they were checked. */
  readonly checkedMCHD?: readonly FileFacts[];
  readonly agreement?: Agreement;
}

/** Checks all certificates and the power of attorney of a run, except those that the tab has already asked about. */
export const findWarnings =
  (order: RunSnapshot, questioned: Questioned): AppThunk<Promise<Findings>> =>
  async (dispatch, getState) => {
    const { operations, recipients = [] } = order;
    const { signCertificate } = order.settings;
    const isAsked = (certificate: PkiItem): boolean =>
      questioned.certificates.some((one) => isSameCertificate(one, certificate));
    const unasked = operations.encrypt ? recipients.filter((one) => !isAsked(one)) : [];
    const [{ faults = [], checkedMCHD, agreement }, maySign, answers] = await Promise.all([
      checkUnlessAsked(order, questioned.isAttorneyChosen),
      !operations.sign ||
        !signCertificate ||
        isAsked(signCertificate) ||
        dispatch(maySignNow(signCertificate)),
      dispatch(checkCertificatesOnce(unasked)),
    ]);
    // An unknown revocation status is no reason for a warning.
    const bad = unasked.filter((one) => {
      const answer = answers.get(one);
      return answer?.status === false && !answer.isUnproven;
    });
    const missing = operations.encrypt ? selectMissing(getState(), order) : [];
    const encryptCertificates = [
      ...faultWithNames(
        'Один или несколько сертификатов шифрования недействительные.',
        bad.map((one) => withCurrentStatus(getState(), one)),
      ),
      ...faultWithNames(
        'Не все владельцы сертификатов контакта смогут открыть файлы.',
        missing.map((one) => withStatusOrImportHint(getState(), one)),
      ),
    ];
    const warnings = {
      ...(faults.length > 0 && { MCHD: faults }),
      ...(encryptCertificates.length > 0 && { encryptCertificates }),
      ...(!maySign && { signCertificate: ['Личный сертификат недействительный.'] }),
      ...(losesSources(getState(), order) && {
        sources: ['Исходные файлы будут удалены, а ключа ни одного из получателей на этом компьютере нет.'],
      }),
    };
    return { warnings, checkedMCHD, agreement };
  };
