import { previewToMail } from '../../../shared/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import type { SmimeCheckResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { messagesActions } from '../messagesSlice';

/** Letters that are being checked now. */
const underWay = new Set<number>();

/** Opened letters are checked once; what the store says of them is of another day. */
export const needsCheck = ({
  isSigned,
  reVerifyed,
  isDecrypted,
  decryptStatus,
  reDecrypted,
}: MailMessage): boolean => (isDecrypted && !decryptStatus && !reDecrypted) || (isSigned && !reVerifyed);

const signatureChanges = (
  letter: MailMessage,
  result: SmimeCheckResult | undefined,
): Partial<MailMessage> => ({
  reVerifyed: true,
  isSigned: letter.isSigned || Boolean(result?.isSigned),
  verifyStatus: Boolean(result?.verifyResult),
  verifyTime: result?.verifyTime || letter.verifyTime,
  certificate: letter.certificate && { ...letter.certificate, status: Boolean(result?.signCertStatus) },
});

const contentChanges = (letter: MailMessage, result: SmimeCheckResult | undefined): Partial<MailMessage> => {
  if (!letter.isDecrypted) return {};
  const { decryptResult = false, content, contentHtml, containFiles } = result ?? {};
  const opened = decryptResult && {
    preview: content ?? letter.preview,
    content: contentHtml ?? letter.content,
    containFiles: containFiles ?? letter.containFiles,
  };
  return { reDecrypted: true, decryptStatus: letter.decryptStatus || decryptResult, ...opened };
};

/** Checks the signature of a stored letter again, and opens it when it is encrypted. */
export const checkLetter =
  (route: string, letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch) => {
    const { id } = letter;
    if (underWay.has(id)) return;
    underWay.add(id);
    try {
      const { data, errorMsgs } = await invokeBackend('verifyDecryptSmimeMessage', letter);
      const signer =
        data?.signCertSaveStatus && !letter.certificate ? await signerOf(id) : letter.certificate;
      const known = { ...letter, certificate: signer };
      const changes = { ...contentChanges(known, data), ...signatureChanges(known, data) };
      dispatch(messagesActions.changeMessage({ id, changes }));
      if (errorMsgs?.length) dispatch(tellFailure(route, errorMsgs));
    } catch (error) {
      // Not checked is not the same as not valid, but nothing may say "valid" then.
      const changes = { reVerifyed: true, reDecrypted: true, verifyStatus: false };
      dispatch(messagesActions.changeMessage({ id, changes }));
      dispatch(tellFailure(route, error));
    } finally {
      underWay.delete(id);
    }
  };

/** The check has found whose signature it is. */
async function signerOf(id: number): Promise<MailMessage['certificate']> {
  const [letter] = previewToMail([await invokeBackend('getMessageById', id)]);
  return letter?.certificate;
}
