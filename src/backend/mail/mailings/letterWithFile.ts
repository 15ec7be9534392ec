import { initNewMessage } from '../../../shared/mail/mailMessages';
import { escaped } from '../../../shared/mail/quoteLetter';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailingSettings } from '../../../types/mailRules';
import { dataBase } from '../../singletons';
import { newAutomaticId, signaturePictures, type AutomaticLetter } from '../sending/AutomaticSender';
import type { WatchedFile } from './watchedFiles';

export function replaceConstants(text: string, fileName: string, moment: string): string {
  return text
    .replaceAll('[filename]', () => fileName)
    .replaceAll('[date]', moment.slice(0, 'YYYY-MM-DD'.length))
    .replaceAll('[datetime]', moment);
}

export function letterWithFile(
  accountId: number,
  mailing: MailingSettings,
  { name, path }: WatchedFile,
): AutomaticLetter {
  const account = dataBase.getMailAccount(accountId);
  const signature = dataBase.getMessageSignatureById(accountId, mailing.messageTextSignId)?.signTextHtml;
  // The text may contain HTML, but its line breaks are those of a plain text field.
  const lines = mailing.messageText.replace(/\r?\n/g, '<br />');
  const text = signature ? `<p>${lines}</p><p>${signature}</p>` : lines;
  const moment = timestampOf();
  const { recipients, enableDeliveryReport, enableReadReport } = mailing;
  const message = {
    ...initNewMessage({
      Message_ID: newAutomaticId(),
      profileId: accountId,
      To: recipients.map(({ email }) => email),
      enableDeliveryReport,
      enableReadReport,
    }),
    Subject: replaceConstants(mailing.subject || 'Файл [filename]', name, moment),
    content: replaceConstants(text, escaped(name), moment),
  };
  return { account, message, attaches: [{ name, path }, ...signaturePictures(text)] };
}
