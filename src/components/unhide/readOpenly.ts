import { bodyOf, cleanForEditing } from '../letter/cleanLetter';
import { applySheets } from './applySheets';
import { unhide } from './unhide';

/** HTML from outside as it may enter a text that the user signs: harmless, and nothing in it is hidden. */
export function readOpenly(html: string, mayTakeFrom?: (previewId: number) => boolean): HTMLElement {
  const root = cleanForEditing(html, mayTakeFrom);
  applySheets(root);
  // What was never meant to be seen would only be in the way.
  for (const part of root.querySelectorAll<HTMLElement>('[hidden], [style*=display]'))
    if (part.hidden || part.style.display === 'none') part.remove();
  return unhide(bodyOf(root));
}
