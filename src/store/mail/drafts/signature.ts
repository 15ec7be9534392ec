import { DEFAULT_SIGN_HTML, SIGN_WITH_SIGNATURE_INFO_HTML } from '../../../constants/mailFooters';
import { shortDate } from '../../../shared/text/dates';
import { escaped, findBodyTag } from '../../../shared/mail/quoteLetter';
import type { MailAccountRecord, MailSignature } from '../../../types/mailAccount';
import type { PkiItem } from '../../../types/pkiItem';
import type { ChosenSign, MessageDraft } from '../messagesState';

const STYLE =
  'margin: 0; color: #9CA0A8; font-size: 12px; font-family: inter; font-weight: normal; line-height: 15px; letter-spacing: 0.4px';

export const certificateLines = ({
  hash,
  subjectFriendlyName,
  notBefore,
  notAfter,
}: PkiItem): readonly string[] => [
  `Сертификат ${hash ?? ''}`,
  `Владелец ${subjectFriendlyName ?? ''}`,
  `Действителен с ${shortDate(notBefore)} по ${shortDate(notAfter)}`,
];

const certificateHtml = (certificate: PkiItem): string =>
  `<p style="${STYLE}">${certificateLines(certificate).map(escaped).join('<br>')}</p>`;

export const toChosenSign = ({
  id,
  signTextHtml,
  addBeforeText = false,
  isTextSeen,
}: MailSignature): ChosenSign => ({
  id,
  isTextSeen,
  html: signTextHtml,
  beforeText: addBeforeText,
});

/** The signature of a letter for which none was chosen: the default one of its account, or the first. */
export function signatureOf(account?: MailAccountRecord): ChosenSign | undefined {
  const signatures = account?.mailAccountSignParams ?? [];
  const signature = signatures.find((one) => one.default) ?? signatures[0];
  return signature && toChosenSign(signature);
}

/** The certificate whose details a signed letter shows at its end. */
export function namedCertificate(
  { sign }: Pick<MessageDraft, 'sign'>,
  account: MailAccountRecord | undefined,
): PkiItem | undefined {
  const { addSignInfoToLetters, certificate } = account?.mailAccountSafetyParams ?? {};
  return sign && addSignInfoToLetters && certificate?.hash ? certificate : undefined;
}

const isBlank = (html: string): boolean => !/<img/i.test(html) && !html.replace(/<[^>]*>|&nbsp;|\s/g, '');

const wordsIn = (html: string): string =>
  html
    .replace(/<[^>]*>/g, '')
    .replace(/&nbsp;|\s+/g, ' ')
    .trim();

/**
 * Whether a mail signature is the default one, which names the program. Only words are compared, because earlier versions had
 * other formatting and another link.
 */
export const isOfProgram = (html: string): boolean => wordsIn(html) === wordsIn(DEFAULT_SIGN_HTML);

/**
 * Returns the end of a letter: the mail signature and, if given, the details of the certificate. Without a mail signature,
 * returns an empty string.
 */
export function signatureHtml({ html = '' }: Partial<ChosenSign>, certificate: PkiItem | undefined): string {
  if (isBlank(html)) return '';
  if (!certificate) return html;
  const own = isOfProgram(html) ? '' : html;
  return `${own}${SIGN_WITH_SIGNATURE_INFO_HTML}${certificateHtml(certificate)}`;
}

/** Puts the mail signature above or below the text. */
export function withSignature(content: string, signature: string, beforeText: boolean): string {
  if (!signature) return content;
  const [above, below] = beforeText ? [`${signature}<br>`, ''] : ['', `<br>${signature}`];
  if (findBodyTag(content)?.[0] !== '<body>') return above + content + below;
  const end = content.includes('</body>') ? content.indexOf('</body>') : content.length;
  const start = content.indexOf('<body>') + '<body>'.length;
  return content.slice(0, start) + above + content.slice(start, end) + below + content.slice(end);
}
