import { escaped } from '../../shared/quoteLetter';
import type { APIParams, LetterOrder } from '../../types/webApi';
import { bodyOf, cleanForEditing } from '../letter/cleanLetter';

const LINES = 'br, p, div, li, tr, blockquote, h1, h2, h3, h4, h5, h6';

/** Both forms of a letter's text say the same: its user sees one, and signs and sends both. */
function seenText({ content, htmlContent }: LetterOrder): Pick<LetterOrder, 'content' | 'htmlContent'> {
  if (!htmlContent.trim()) {
    const lines = content.split(/\r?\n/).map((line) => `<p>${escaped(line) || '<br>'}</p>`);
    return { content, htmlContent: lines.join('') };
  }
  const body = bodyOf(cleanForEditing(htmlContent));
  const clean = body.innerHTML;
  for (const style of body.querySelectorAll('style')) style.remove();
  for (const line of body.querySelectorAll(LINES)) line.after('\n');
  return { content: body.textContent.trim(), htmlContent: clean };
}

/** What services write may hold anything. */
export const cleanOrder = (asked: APIParams): APIParams =>
  asked.kind === 'newLetter'
    ? { ...asked, question: { ...asked.question, ...seenText(asked.question) } }
    : asked;
