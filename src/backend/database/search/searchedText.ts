import { foldText } from '../../../shared/text/foldText';
import type { PreviewRow } from '../../../types/messagePreview';
import { textOfHtml } from '../../../../platform/mail/mime/textOfHtml';

/** A letter as it is searched, in the columns of the search index. */
export interface SearchedText {
  readonly sender: string;
  /** To, Cc and Bcc. */
  readonly recipients: string;
  readonly subject: string;
  readonly text: string;
}

export type SearchedRow = Pick<
  PreviewRow,
  'id' | 'from' | 'to' | 'cc' | 'bcc' | 'subject' | 'plainText' | 'htmlBody'
>;

/** As texts, whatever an earlier program has put there: one odd letter must not stop the index of all others. */
export const SEARCHED_COLUMNS = ['from', 'to', 'cc', 'bcc', 'subject', 'plainText', 'htmlBody'].reduce(
  (columns, column) => `${columns}, CAST("${column}" AS TEXT) AS "${column}"`,
  'id',
);

const foldAll = (...parts: (string | null)[]): string => foldText(parts.filter(Boolean).join(' , '));

export const searchedText = (row: SearchedRow): SearchedText => ({
  sender: foldAll(row.from),
  recipients: foldAll(row.to, row.cc, row.bcc),
  subject: foldAll(row.subject),
  text: bodyOf(row),
});

/** How much comparing, letter by letter, is worth an index without repetitions. */
const MOST_COMPARED = 1_000_000_000;

/** The plain text, and of the HTML text what the plain one does not say: mostly nothing. */
function bodyOf({ plainText, htmlBody }: SearchedRow): string {
  const plain = foldText(plainText ?? '');
  const lines = new Set(['', ...(plainText ?? '').split('\n').map(foldText)]);
  const paragraphs = textOfHtml(htmlBody ?? '')
    .map(foldText)
    .filter((paragraph) => !lines.has(paragraph));
  const length = paragraphs.reduce((sum, paragraph) => sum + paragraph.length, 0);
  const isWorthComparing = length * plain.length < MOST_COMPARED;
  const others = isWorthComparing ? paragraphs.filter((paragraph) => !plain.includes(paragraph)) : paragraphs;
  return [plain, ...others].join(' ');
}
