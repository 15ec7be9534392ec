/*
 * Turns a written letter into journal records, in the order signature, encryption, sending. The
 * first two are conditional, so a plain letter gives one record, and a signed and encrypted one
 * gives up to three. The sending record combines the account's server settings, the header fields
 * and the content type parsed from the letter's source.
 */
import { splitEntity, structuredField } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import type { ErrorMsg } from '../../../types/errors';
import type { PkiItem } from '../../../types/pkiItem';
import { failure } from '../../failure';
import { nonEmptyAddresses } from './buildMessage';
import { signingCertificateOf } from './certificates';
import type { WrittenLetter } from './writeLetter';

const nameOf = ({ subjectFriendlyName, serial }: PkiItem): string => `${subjectFriendlyName}: ${serial}`;

/** Returns what the journal says about a sent letter, without the letter's text. */
export async function journalLines(letter: WrittenLetter): Promise<ErrorMsg[]> {
  const { params, account } = letter;
  const { sign, encrypted, recipients = [], hiddenRecipients = [], message } = params;
  const subject = message.Subject ?? '';
  const signer = sign ? signingCertificateOf(account) : undefined;
  const lines: ErrorMsg[] = [];
  // Without a certificate there is nothing to name, so this record is left out even when `sign` is
  // set.
  if (signer)
    lines.push({
      title: `Письмо подписано ${subject}`,
      text: `Сертификат: ${nameOf(signer)}`,
      operation: 'Подпись',
    });
  // Each hidden entry carries its own list, hence the flattening: two recipients and one hidden
  // entry with two certificates give four names.
  const certificates = [...recipients, ...hiddenRecipients.flatMap((hidden) => hidden.certificates)];
  if (encrypted)
    lines.push({
      title: `Письмо зашифровано ${subject}`,
      text: `Сертификаты: ${certificates.map(nameOf).join(', ')}`,
      operation: 'Шифрование',
    });
  return [...lines, { title: subject, text: await sendLine(letter) }].map(failure);
}

/**
 * Joins the details into one text. Bcc is taken from the parameters, while To and Cc come from the
 * composed header. The attachment item appears only when `attaches` is set, so later items have no
 * fixed position.
 */
async function sendLine({ params, account, message: { header }, source }: WrittenLetter): Promise<string> {
  const { value: contentType } = structuredField(await splitEntity(await wholeOf(source)), 'content-type');
  const { email, smtpServer, smtpPort, smtpConnectionType } = account;
  return [
    `Send from email: ${email}`,
    `SMTP Server: ${smtpServer}:${smtpPort}`,
    `SSL/TLS: ${smtpConnectionType ?? ''}`,
    ...(params.attaches ? ['With attaches'] : []),
    `To: ${header.to.join()}`,
    `Cc: ${header.cc.join()}`,
    `Bcc: ${nonEmptyAddresses(params.message.Bcc).join()}`,
    `Date: ${String(header.date)}`,
    `User agent: ${header.userAgent}`,
    `In reply to: ${header.inReplyTo.join()}`,
    `ReplyTo: ${header.replyTo.join()}`,
    `messageID: ${header.messageID}`,
    `References: ${header.references.join()}`,
    `receivedDate: ${String(header.date)}`,
    `Content-Type: ${contentType}`,
  ].join(' \t ');
}
