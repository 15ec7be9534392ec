import { escaped } from '../../shared/mail/quoteLetter';
import { textOfHtml } from '../../store/mail/drafts/plainLetter';
import type { APIParams, LetterRequest } from '../../types/webApi';
import { plainLines } from '../visibleHtml/plainLines';
import { parseVisibleHtml } from '../visibleHtml/parseVisibleHtml';

/** Makes the plain text and the HTML text of a letter say the same: the user sees only one of them, but signs and sends both. */
function seenText({ content, htmlContent }: LetterRequest): Pick<LetterRequest, 'content' | 'htmlContent'> {
  if (!htmlContent.trim()) {
    const text = plainLines(content);
    const lines = text.split('\n').map((line) => `<p>${escaped(line) || '<br>'}</p>`);
    return { content: text, htmlContent: lines.join('') };
  }
  const clean = parseVisibleHtml(htmlContent).innerHTML;
  return { content: textOfHtml(clean), htmlContent: clean };
}

/** Web services are untrusted: rebuilds their letters without hidden text, which the user would sign unread. */
export const sanitizeLetterCommand = (asked: APIParams): APIParams =>
  asked.kind === 'newLetter'
    ? { ...asked, question: { ...asked.question, ...seenText(asked.question) } }
    : asked;
