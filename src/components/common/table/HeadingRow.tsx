/*
 * Renders a heading line within the list, as plain text if `isOpen` is undefined and otherwise as
 * a button that calls `onToggle`.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import type { HeadingContent } from './rows';

export function HeadingRow({
  index,
  text,
  icon,
  isOpen,
  onToggle,
}: HeadingContent & { readonly index: number }) {
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  // `aria-rowindex` starts at 1, which the column headings take, so index 0 gives 2.
  return (
    <div role="row" data-index={index} aria-rowindex={index + 2} className="headingRow">
      <div role="rowheader">
        {isOpen === undefined ? (
          <>
            <span className="icon">{icon}</span>
            {text}
          </>
        ) : (
          <button type="button" aria-expanded={isOpen} onClick={onToggle}>
            <Chevron className="chevron" size={18} aria-hidden />
            <span className="icon">{icon}</span>
            {text}
          </button>
        )}
      </div>
    </div>
  );
}
