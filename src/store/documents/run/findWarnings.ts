import { isSameCertificate } from '../../../shared/certificateLists';
import type { ProcessSettings } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { PkiItem } from '../../../types/pkiItem';
import { isValidNow, maySignNow } from '../../certificates/checkCertificates';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk, RootState } from '../../state';
import { checkAttorneySign, hasAttorneyExpired, parseAttorney } from '../powerOfAttorney';
import type { RunOrder } from './run';
import type { RunWarnings } from './warnings';

/** Certificates that the user has chosen on the tab although they were not valid. */
export function selectTakenDespite({ documents }: RootState, route: string): readonly PkiItem[] {
  const { signCertificate, encryptCertificates = [] } = documents.processProps[route] ?? {};
  const byHand = documents.selectedSignDocumentsInSignMaster[route];
  return [
    ...(byHand?.signCertificate && signCertificate ? [signCertificate] : []),
    ...(byHand?.encryptionCertificate ? encryptCertificates : []),
  ].filter(({ status }) => status === false);
}

/** What is wrong with a power of attorney and the signatures under it. */
async function findAttorneyFaults({ MCHD, MCHDSigns = [] }: ProcessSettings): Promise<readonly string[]> {
  if (!MCHD) return [];
  const { path } = MCHD.fileInfo;
  const { data = [], errorMsgs = [] } = await requestMain('getMCHDFileProps', { pathToMCHD: path }).catch(
    (errors: ErrorMsg[]) => ({ data: [], errorMsgs: errors }),
  );
  const [attorney] = data.map(parseAttorney);
  const signs = await Promise.all(MCHDSigns.map((sign) => checkAttorneySign(path, sign)));
  const areSignsValid = signs.every(({ signProps }) => signProps?.every(({ isValid }) => isValid));
  return [
    ...(attorney ? [] : errorMsgs.flatMap(({ title }) => title ?? [])),
    ...(attorney && hasAttorneyExpired(attorney) ? ['Срок действия доверенности истёк.'] : []),
    ...(attorney && !attorney.xsdObject ? ['Не удалось определить вид доверенности.'] : []),
    ...(areSignsValid ? [] : ['Одна или несколько подписей доверенности недействительные.']),
  ];
}

interface Questioned {
  readonly isAttorneyChosen?: boolean;
  readonly certificates: readonly PkiItem[];
}

/** Looks once more at all that the run uses, but for what the user was asked about when he chose it. */
export const findWarnings =
  ({ operations, settings }: RunOrder, questioned: Questioned): AppThunk<Promise<RunWarnings>> =>
  async (dispatch) => {
    const { signCertificate, encryptCertificates = [] } = settings;
    const isGood = async (certificate: PkiItem, look = isValidNow): Promise<boolean> =>
      questioned.certificates.some((one) => isSameCertificate(one, certificate)) ||
      dispatch(look(certificate));
    const [faults, isSignerGood, ...areRecipientsGood] = await Promise.all([
      operations.sign && !questioned.isAttorneyChosen ? findAttorneyFaults(settings) : [],
      operations.sign && signCertificate ? isGood(signCertificate, maySignNow) : true,
      ...(operations.encrypt ? encryptCertificates : []).map((one) => isGood(one)),
    ]);
    return {
      ...(faults.length > 0 && { MCHD: faults }),
      ...(areRecipientsGood.includes(false) && {
        encryptCertificates: ['Один или несколько сертификатов шифрования недействительные.'],
      }),
      ...(!isSignerGood && { signCertificate: ['Личный сертификат недействительный.'] }),
    };
  };
