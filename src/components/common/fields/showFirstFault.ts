import { controlsIn } from '../keyboard/controlsIn';

const WRITTEN_IN = 'input, textarea, [role=combobox], [contenteditable=true]';

/** Returns the fields and buttons inside an element, without help icons and without the hidden inputs of select fields. */
const fieldsIn = (element: Element): HTMLElement[] =>
  controlsIn(element).filter((control) => !control.matches('[role=img], [aria-hidden=true]'));

/**
 * Returns the field that belongs to an error: the marked field itself, or the field before an error message, or else the first
 * field after it.
 */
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

/**
 * Scrolls to the first invalid field and focuses it. If the field is in a closed `FormSection`, opens the section first. Returns
 * false if no visible field is marked as invalid.
 */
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
