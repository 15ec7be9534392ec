import type { PkiItem } from '../../../types/pkiItem';
import { invokeBackend } from '../../requests/invokeBackend';
import type { ChosenByHand } from '../documentsState';
import type { RunOrder } from './run';
import type { RunWarnings } from './warnings';

/** Right after the start nobody may have checked the certificate yet. */
async function isValid(certificate: PkiItem): Promise<boolean> {
  if (certificate.status !== undefined) return certificate.status;
  const { data } = await invokeBackend('getCertStatus', certificate);
  return data === true;
}

/** Looks once more at what came with the profile. Whatever the user has chosen on the tab was questioned there. */
export async function findWarnings(
  { operations, settings }: RunOrder,
  byHand: ChosenByHand = {},
): Promise<RunWarnings> {
  const { signCertificate, encryptCertificates = [] } = settings;
  const recipients = operations.encrypt && !byHand.encryptionCertificate ? encryptCertificates : [];
  const signer = operations.sign && !byHand.signCertificate ? signCertificate : undefined;
  const areRecipientsValid = await Promise.all(recipients.map(isValid));
  return {
    ...(areRecipientsValid.includes(false) && {
      encryptCertificates: ['Один или несколько сертификатов шифрования недействительные.'],
    }),
    ...(signer && !(await isValid(signer)) && { signCertificate: ['Личный сертификат недействительный.'] }),
  };
}
