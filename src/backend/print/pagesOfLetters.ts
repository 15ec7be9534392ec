import { withOpenDomains } from '../../shared/mail/addresses';
import { longTime } from '../../shared/text/dates';
import { showDirectionMarks } from '../../shared/text/showDirectionMarks';
import type { PrintedMail } from '../../types/fileRequests';

const FONT = 'Inter, sans-serif';
const SEPARATOR =
  '<div style="width: 100%; height: 20px; box-sizing: border-box; border-bottom: 1px solid #63666B"></div>';

/**
 * The letters, each below its head, and what stands between them; a conversation names its subject once. All are pages of their
 * own: a letter could hide a head that stands in its page, and draw another sender.
 */
export const pagesOfLetters = (letters: readonly PrintedMail[]): string[] =>
  letters.flatMap((letter, index) => [
    ...(index === 0 ? [] : [SEPARATOR]),
    headOf(letter, index === 0),
    letter.htmlContent,
  ]);

/** Date, sender and recipients, below the subject where that is wanted. */
function headOf({ subject, date, from, to }: PrintedMail, hasSubject: boolean): string {
  const lines = [
    ...(hasSubject ? [`<div style="font-size: 18px">Тема: ${shown(subject || 'Без темы')}</div>`] : []),
    `<div>${longTime(date)}</div>`,
    `<div><b>От кого:</b> ${shown(withoutBrackets(from))}</div>`,
    `<div><b>Кому:</b> ${shown(withoutBrackets(to.join(', ')))}</div>`,
  ];
  return `<body style="font: 13px/1.5 ${FONT}; margin: 0; padding: 10px 0 30px">${lines.join('')}</body>`;
}

/** An address stands in them, which needs no marks on paper. */
const withoutBrackets = (text: string): string => withOpenDomains(text.replace(/[<>]/g, ''));

const shown = (text: string): string =>
  showDirectionMarks(text).replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
