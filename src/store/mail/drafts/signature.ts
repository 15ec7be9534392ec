import dayjs from 'dayjs';
import { DEFAULT_SIGN_HTML, SIGN_WITH_SIGNATURE_INFO_HTML } from '../../../constants/mailFooters';
import { escaped } from '../../../shared/quoteLetter';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { PkiItem } from '../../../types/pkiItem';
import type { ChosenSign, MessageDraft } from '../messagesState';

const STYLE =
  'margin: 0; color: #9CA0A8; font-size: 12px; font-family: inter; font-weight: normal; line-height: 15px; letter-spacing: 0.4px';

const day = (moment: PkiItem['notAfter']): string => dayjs(moment).format('DD.MM.YYYY');

const certificateLines = ({ hash, subjectFriendlyName, notBefore, notAfter }: PkiItem): string =>
  [
    `<p style="${STYLE}">Сертификат ${escaped(hash ?? '')}`,
    `Владелец ${escaped(subjectFriendlyName ?? '')}`,
    `Действителен с ${day(notBefore)} по ${day(notAfter)}</p>`,
  ].join('<br>');

/** What ends a letter: the chosen signature and, of a signed letter, whose certificate it bears. */
export function signatureHtml(
  { html = '' }: Partial<ChosenSign>,
  { sign }: Pick<MessageDraft, 'sign'>,
  account: MailAccountRecord | undefined,
): string {
  const { addSignInfoToLetters, certificate } = account?.mailAccountSafetyParams ?? {};
  if (!html || !sign || !addSignInfoToLetters || !certificate?.hash) return html;
  const own = html === DEFAULT_SIGN_HTML ? '' : html;
  return `${own}${SIGN_WITH_SIGNATURE_INFO_HTML}${certificateLines(certificate)}`;
}

/** Puts the signature above or below the text. */
export function withSignature(content: string, signature: string, beforeText: boolean): string {
  if (!signature) return content;
  const [above, below] = beforeText ? [`${signature}<br>`, ''] : ['', `<br>${signature}`];
  if (!content.includes('<body>')) return above + content + below;
  const end = content.includes('</body>') ? content.indexOf('</body>') : content.length;
  const start = content.indexOf('<body>') + '<body>'.length;
  return content.slice(0, start) + above + content.slice(start, end) + below + content.slice(end);
}
