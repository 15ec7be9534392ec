import { foldText } from '../../../shared/text/foldText';
import type { PreviewRow } from '../../../types/messagePreview';
import { textOfHtml } from '../../../../platform/mail/mime/textOfHtml';

/** The searchable texts of a letter, by column of the search index. */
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

/** Converted to text, as earlier versions stored other types too: one such letter would stop the indexing of all others. */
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

/**
 * Limit for the length of the HTML text times the length of the plain text. Above it, looking for each HTML paragraph in the
 * plain text would take too long. `bodyOf` then leaves out only paragraphs that are whole lines of the plain text.
 */
const MOST_COMPARED = 1_000_000_000;

/** Returns the plain text, and those paragraphs of the HTML text that it lacks: usually none. */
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
