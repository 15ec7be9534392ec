import { NO_MAIL_SIGNATURE } from '../../../constants/mailFooters';
import { getEmail } from '../../../shared/mail/addresses';
import { numericTime } from '../../../shared/text/dates';
import { signaturesIn } from '../../../shared/mail/mailAccounts';
import { initNewMessage, previewToMail } from '../../../shared/mail/mailMessages';
import { escaped, quoteLetter } from '../../../shared/mail/quoteLetter';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import type { RuleAction } from '../../../types/mailRules';
import { dataBase } from '../../singletons';
import { letterSource } from '../letters/letterSource';
import { ENCRYPTED_TEXT } from '../letters/storedTexts';
import { newAutomaticId, signaturePictures, type AutomaticLetter } from '../sending/AutomaticSender';
import { isFromLastWeek } from '../sync/processing/allowedRuleActions';
import { readAutomationHeaders } from './readAutomationHeaders';
import { readAllAttachments } from './saveAttachments';
import type { RuledLetter } from './ruledLetter';

const bareAddress = (entry: string | null): string => getEmail(entry ?? '').toLowerCase();

/**
 * Returns the answers to a letter: one from each account of the user that its To header names. Automatic letters, bulk mail,
 * letters from the user and letters older than a week get no answer.
 */
export async function answersTo(letter: RuledLetter, action: RuleAction): Promise<AutomaticLetter[]> {
  const accounts = new Map(
    dataBase.getMailAccounts().map((account) => [bareAddress(account.email), account]),
  );
  const sender = bareAddress(letter.from);
  if (!sender || accounts.has(sender)) return [];
  const { isAutomatic, isBulk, arrivedOn } = await readAutomationHeaders(letter.id);
  if (isAutomatic || isBulk || !isFromLastWeek(arrivedOn)) return [];
  const recipients = new Map((letter.to ?? '').split(', ').map((entry) => [bareAddress(entry), entry]));
  const Message_ID = newAutomaticId();
  return [...recipients].flatMap(([address, recipient]) => {
    const account = accounts.get(address);
    if (!account) return [];
    const signature = signatureOf(account, action.autoReplySignId);
    const message = {
      ...initNewMessage({ Message_ID, profileId: account.id, To: [letter.from!] }),
      Subject: letter.subject,
      In_Reply_To: letter.messageId,
      References: [...letter.references, letter.messageId ?? ''],
      content: `<p>${escaped(recipient)}<br /><br />${inHtml(action.autoReplyMessage)}<br /><br /></p>${signature}`,
    };
    return [{ account, message, attaches: signaturePictures(signature) }];
  });
}

const inHtml = (text = ''): string => escaped(text).replace(/\r?\n/g, '<br />');

/** Returns the mail signature with this id, or else the default one of the account. Empty for `NO_MAIL_SIGNATURE`. */
function signatureOf(account: MailAccountProfile, id: string | undefined): string {
  if (id === NO_MAIL_SIGNATURE) return '';
  const signatures = signaturesIn(account);
  const chosen = signatures.find((one) => one.id === id) ?? signatures.find((one) => one.default);
  return chosen?.signTextHtml ?? '';
}

/**
 * Returns the forwarded letter, or an empty list for automatic letters. Forwarded letters are automatic too, so this prevents
 * loops.
 */
export async function forwardOf(letter: RuledLetter, action: RuleAction): Promise<AutomaticLetter[]> {
  if ((await readAutomationHeaders(letter.id)).isAutomatic) return [];
  // Encrypted letters are forwarded as an encrypted attachment. Their text must not be sent, even if it is stored decrypted.
  const texts = letter.isEncrypted ? { plainText: ENCRYPTED_TEXT, htmlBody: ENCRYPTED_TEXT } : {};
  const passed = { ...letter, ...texts };
  const [mail] = previewToMail([passed]);
  const { autoForwardRecipients: recipients = [] } = action;
  const subject = letter.subject ?? '';
  const empty = initNewMessage({
    Message_ID: newAutomaticId(),
    profileId: letter.accountId!,
    To: recipients.map(({ email }) => email),
  });
  const { In_Reply_To, References } = mail!;
  const message = {
    ...empty,
    Subject: subject.includes('Fwd:') ? subject : `Fwd: ${subject}`,
    In_Reply_To,
    References,
    preview: passed.plainText ?? '',
    content: quoteLetter(mail!, numericTime(letter.date)),
  };
  return [
    { account: dataBase.getMailAccount(letter.accountId!), message, attaches: await attachmentsOf(letter) },
  ];
}

async function attachmentsOf(letter: RuledLetter): Promise<MessageAttachmentInput[]> {
  if (letter.isEncrypted) {
    const source = await letterSource(letter.id);
    const bytes = source && 'file' in source ? { path: source.file } : { content: base64(source?.content) };
    return [{ name: 'Сообщение.eml', ...bytes }];
  }
  const attachments = await readAllAttachments(letter);
  return attachments.map(({ filename, content, contentId }) => ({
    name: filename ?? '',
    content: content ?? '',
    contentId: contentId ?? undefined,
  }));
}

const base64 = (bytes: Uint8Array = new Uint8Array()): string => Buffer.from(bytes).toString('base64');
