import type { ProcessSettings } from '../../../types/documents';
import type { ErrorMsg } from '../../../types/errors';
import type { PkiItem } from '../../../types/pkiItem';
import { invokeBackend } from '../../requests/invokeBackend';
import { requestMain } from '../../requests/requestMain';
import type { ChosenByHand } from '../documentsState';
import { checkAttorneySign, hasAttorneyExpired, parseAttorney } from '../powerOfAttorney';
import type { RunOrder } from './run';
import type { RunWarnings } from './warnings';

/** Right after the start nobody may have checked the certificate yet. */
async function isValid(certificate: PkiItem): Promise<boolean> {
  if (certificate.status !== undefined) return certificate.status;
  const { data } = await invokeBackend('getCertStatus', certificate);
  return data === true;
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

/** Looks once more at what came with the profile. Whatever the user has chosen on the tab was questioned there. */
export async function findWarnings(
  { operations, settings }: RunOrder,
  byHand: ChosenByHand = {},
): Promise<RunWarnings> {
  const { signCertificate, encryptCertificates = [] } = settings;
  const recipients = operations.encrypt && !byHand.encryptionCertificate ? encryptCertificates : [];
  const signer = operations.sign && !byHand.signCertificate ? signCertificate : undefined;
  const faults = operations.sign && !byHand.MCHD ? await findAttorneyFaults(settings) : [];
  const areRecipientsValid = await Promise.all(recipients.map(isValid));
  return {
    ...(faults.length > 0 && { MCHD: faults }),
    ...(areRecipientsValid.includes(false) && {
      encryptCertificates: ['Один или несколько сертификатов шифрования недействительные.'],
    }),
    ...(signer && !(await isValid(signer)) && { signCertificate: ['Личный сертификат недействительный.'] }),
  };
}
