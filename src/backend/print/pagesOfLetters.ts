import { exposeLookalikeDomains } from '../../shared/mail/addresses';
import { longTime } from '../../shared/text/dates';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import type { PrintedMail } from '../../types/fileRequests';

const FONT = 'Inter, sans-serif';
const SEPARATOR =
  '<div style="width: 100%; height: 20px; box-sizing: border-box; border-bottom: 1px solid #63666B"></div>';

/**
 * Returns the HTML pages to print: for each letter a page with its header and one with its content, and a page with a line
 * between two letters. In the same page, the letter could hide the header and show a false sender.
 */
export const pagesOfLetters = (letters: readonly PrintedMail[]): string[] =>
  letters.flatMap((letter, index) => [
    ...(index === 0 ? [] : [SEPARATOR]),
    headOf(letter, index === 0),
    letter.htmlContent,
  ]);

/** Returns a page with date, sender and recipients. `hasSubject` adds the subject, which a conversation shows only once. */
function headOf({ subject, date, from, to }: PrintedMail, hasSubject: boolean): string {
  const lines = [
    ...(hasSubject ? [`<div style="font-size: 18px">Тема: ${shown(subject || 'Без темы')}</div>`] : []),
    `<div>${longTime(date)}</div>`,
    `<div><b>От кого:</b> ${shown(withoutBrackets(from))}</div>`,
    `<div><b>Кому:</b> ${shown(withoutBrackets(to.join(', ')))}</div>`,
  ];
  return `<body style="font: 13px/1.5 ${FONT}; margin: 0; padding: 10px 0 30px">${lines.join('')}</body>`;
}

/** Removes the angle brackets around e-mail addresses, and makes lookalike domains recognisable. */
const withoutBrackets = (text: string): string => exposeLookalikeDomains(text.replace(/[<>]/g, ''));

const shown = (text: string): string =>
  showDirectionMarks(text).replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
