import { longTime } from '../../shared/dates';
import { findBodyTag } from '../../shared/quoteLetter';
import type { PrintedMail } from '../../types/fileRequests';

const SEPARATOR =
  '<div style="width: 100%; height: 20px; box-sizing: border-box; border-bottom: 1px solid #63666B"></div>';

/** The letters and what stands between them; a conversation names its subject once. */
export const pagesOfLetters = (letters: readonly PrintedMail[]): string[] =>
  letters.flatMap((letter, index) =>
    index === 0 ? insertHeaderIntoPage(letter) : [SEPARATOR, insertHeaderIntoPage(letter, true)],
  );

/** Puts subject, date, sender and recipients above the text of a letter. */
export function insertHeaderIntoPage(message: PrintedMail, inChain = false): string {
  const { htmlContent, subject, date, from, to } = message;
  const lines = [
    longTime(date),
    `<b>От кого:</b> ${escapeHtml(withoutBrackets(from))}`,
    `<b>Кому:</b> ${escapeHtml(withoutBrackets(to.join(', ')))}`,
  ].map((line) => `<div>${line}</div>`);
  if (!inChain) {
    lines.unshift(`<div style="font-size: 18px">Тема: ${escapeHtml(subject || 'Без темы')}</div>`);
  }
  const header = `<div style="font-size: 13px; padding: 10px 0; margin-bottom: 20px">${lines.join('')}</div>`;
  const start = findBodyTag(htmlContent)?.index ?? 0;
  const place = htmlContent.indexOf('>', start) + 1;
  return htmlContent.slice(0, place) + header + htmlContent.slice(place);
}

/** An address stands in them, which needs no marks on paper. */
const withoutBrackets = (text: string): string => text.replace(/[<>]/g, '');

const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
