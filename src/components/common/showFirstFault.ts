import { controlsIn } from './controlsIn';

const WRITTEN_IN = 'input, textarea, [role=combobox], [contenteditable=true]';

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
  // A remark without a field of its own stands below what it is about.
  let around: Element = fault;
  while (around !== form && controlsIn(around).length === 0) around = around.parentElement!;
  const controls = controlsIn(around);
  (controls.find((control) => control.matches(WRITTEN_IN)) ?? controls[0])?.focus({ preventScroll: true });
  fault.scrollIntoView({ block: 'center' });
  return true;
}
