import { bodyOf, cleanForEditing } from '../letter/cleanLetter';
import { inlineStyleSheets } from './inlineStyleSheets';
import { toVisibleHtml } from './toVisibleHtml';

/**
 * Parses HTML from outside for a text that the user will sign, such as quotations, commands of web services, drafts from a
 * server and pasted text. The result contains no scripts and no hidden text, and pictures of stored letters only if
 * `mayTakeFrom` accepts the letter.
 */
export function parseVisibleHtml(html: string, mayTakeFrom?: (previewId: number) => boolean): HTMLElement {
  const root = cleanForEditing(html, mayTakeFrom);
  inlineStyleSheets(root);
  return toVisibleHtml(bodyOf(root));
}
