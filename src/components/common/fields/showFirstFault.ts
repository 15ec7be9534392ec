import { controlsIn } from '../keyboard/controlsIn';

const WRITTEN_IN = 'input, textarea, [role=combobox], [contenteditable=true]';

/** Without explanations, and without what a choice keeps its value in. */
const fieldsIn = (element: Element): HTMLElement[] =>
  controlsIn(element).filter((control) => !control.matches('[role=img], [aria-hidden=true]'));

/** The field that is marked, or the one that stands before a remark without a field of its own. */
function fieldOf(fault: Element, form: Element): HTMLElement | undefined {
  const own = fieldsIn(fault);
  if (own.length > 0) return own.find((control) => control.matches(WRITTEN_IN)) ?? own[0];
  let around = fault;
  while (around !== form && fieldsIn(around).length === 0) around = around.parentElement!;
  const near = fieldsIn(around);
  const isBefore = (control: HTMLElement): boolean =>
    (control.compareDocumentPosition(fault) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  return near.findLast(isBefore) ?? near[0];
}

/** Brings the first thing to correct into view and leads the keyboard there. False when nothing is marked as wrong. */
export function showFirstFault(form: Element): boolean {
  const fault = [...form.querySelectorAll<HTMLElement>('.Mui-error')].find(
    (one) => one.getClientRects().length > 0,
  );
  if (!fault) return false;
  if (fault.closest('section.folded')) {
    fault.click();
    requestAnimationFrame(() => showFirstFault(form));
    return true;
  }
  fieldOf(fault, form)?.focus({ preventScroll: true });
  fault.scrollIntoView({ block: 'center' });
  return true;
}
