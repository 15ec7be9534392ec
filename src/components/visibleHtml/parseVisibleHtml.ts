import { bodyOf, cleanForEditing } from '../letter/cleanLetter';
import { applySheets } from './applySheets';
import { toVisibleHtml } from './toVisibleHtml';

/**
 * HTML from outside as it may enter a text that the user signs: quotations, orders of web services, drafts from a server and pasted
 * text. Nothing in it runs or is hidden. `mayTakeFrom` names the stored letters whose pictures it may show.
 */
export function parseVisibleHtml(html: string, mayTakeFrom?: (previewId: number) => boolean): HTMLElement {
  const root = cleanForEditing(html, mayTakeFrom);
  applySheets(root);
  return toVisibleHtml(bodyOf(root));
}
