import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';

/** Whether an encrypted letter is not decrypted yet. Its text then only says that it is encrypted. */
export const isStillEncrypted = ({ isDecrypted, decryptStatus }: MailMessage): boolean =>
  isDecrypted && !decryptStatus;

/** Decrypts a letter so that it can be quoted or edited. Returns it unchanged if it cannot be decrypted now. */
export async function decryptLetter(letter: MailMessage): Promise<MailMessage> {
  if (!isStillEncrypted(letter)) return letter;
  const { data } = await invokeBackend('verifyDecryptSmimeMessage', letter);
  if (!data?.decryptResult) return letter;
  const { content: preview = '', contentHtml: content = '', containFiles } = data;
  return { ...letter, preview, content, containFiles, decryptStatus: true };
}
