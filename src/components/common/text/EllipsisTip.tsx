import Tooltip from '@mui/material/Tooltip';
import { useEffect, useState } from 'react';
import { TOOLTIP_DELAY_MS } from './AppTooltip';

/** Longer texts are cut, or else the tooltip could cover the window. */
const MOST_LETTERS = 300;

/** Whether a text that is limited to one or more lines is cut. */
function isCut(element: Element): boolean {
  const { overflowX, textOverflow, webkitLineClamp } = getComputedStyle(element);
  if (overflowX === 'visible') return false;
  return (
    (element.scrollWidth > element.clientWidth && textOverflow === 'ellipsis') ||
    (element.scrollHeight > element.clientHeight && Number(webkitLineClamp) > 0)
  );
}

/**
 * Returns the element whose tooltip is to be shown: one with `data-tip`, or a cut text up to three levels above the target. In a
 * `data-cut-first` element, such as `EllipsisFileName`, only the first part is cut, but the tooltip shows all parts.
 */
function findTip(target: Element | null): HTMLElement | undefined {
  const sign = target?.closest<HTMLElement>('[data-tip]');
  if (sign) return sign;
  const parts = target?.closest<HTMLElement>('[data-cut-first]');
  if (parts) return isCut(parts.firstElementChild!) ? parts : undefined;
  for (let element = target, steps = 0; element && steps < 4; element = element.parentElement, steps++) {
    if (element instanceof HTMLElement && isCut(element)) return element;
  }
  return undefined;
}

/**
 * Shows the whole text of anything that ends in "…", and the `data-tip` of icons in lists. Rendered only once for the window,
 * because hundreds of separate tooltips would make lists slow.
 */
export function EllipsisTip() {
  const [element, setElement] = useState<HTMLElement>();

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const look = ({ target }: PointerEvent): void => {
      clearTimeout(timer);
      setElement(undefined);
      const found = findTip(target as Element);
      if (found) timer = setTimeout(() => setElement(found), TOOLTIP_DELAY_MS);
    };
    const hide = (): void => {
      clearTimeout(timer);
      setElement(undefined);
    };
    const hiding = ['pointerdown', 'wheel', 'keydown'] as const;
    document.addEventListener('pointerover', look);
    for (const name of hiding) document.addEventListener(name, hide, true);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('pointerover', look);
      for (const name of hiding) document.removeEventListener(name, hide, true);
    };
  }, []);

  const anchor = element?.isConnected ? element : undefined;
  const shown = anchor instanceof HTMLInputElement ? anchor.value : anchor?.textContent;
  const text = anchor?.dataset.tip ?? shown ?? '';
  return (
    <Tooltip
      open={anchor !== undefined}
      title={text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS)}…` : text}
      placement="bottom-start"
      disableInteractive
      slotProps={{ popper: { anchorEl: anchor }, tooltip: { sx: { overflowWrap: 'anywhere' } } }}
    >
      <span />
    </Tooltip>
  );
}
