import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';

/** The letter came encrypted, and its account keeps it so: what the store has in place of its text only says that. */
export const isSealed = ({ isDecrypted, decryptStatus }: MailMessage): boolean =>
  isDecrypted && !decryptStatus;

/** A letter with its own text, for somebody who goes on writing with that. One that cannot be opened now stays as it is. */
export async function openSealed(letter: MailMessage): Promise<MailMessage> {
  if (!isSealed(letter)) return letter;
  const { data } = await invokeBackend('verifyDecryptSmimeMessage', letter);
  if (!data?.decryptResult) return letter;
  const { content: preview = '', contentHtml: content = '', containFiles } = data;
  return { ...letter, preview, content, containFiles, decryptStatus: true };
}
