/*
 * Turns presses on marked title bars and on eight strips along the window's edges into messages.
 * It moves and resizes nothing itself. A window that cannot be resized gets the title bar alone,
 * without the double click and the strips.
 */
import type { PageParts } from '../pageSource';
import type { PageSetup, Tell } from '../pageProtocol';

/** Lets the user move a frameless window by its title bar, and resize it by its borders. */
export function makeMovableAndResizable(
  { isResizable }: PageSetup,
  { addLayer }: PageParts,
  tell: Tell,
): void {
  const bar = '[data-window-drag]';
  const busy = 'a, button, input, select, textarea, [role=button], [role=tab], [data-window-no-drag]';
  // The nearest match decides. A button in the bar finds itself first and is no bar, while plain
  // text in the bar climbs up to the bar.
  const isBar = (event: MouseEvent): boolean =>
    event.button === 0 &&
    event.target instanceof Element &&
    event.target.closest(`${bar}, ${busy}`)?.matches(bar) === true;
  window.addEventListener('pointerdown', (event) => {
    if (isBar(event)) tell({ kind: 'grip', grip: 'move' });
  });
  if (!isResizable) return;
  window.addEventListener('dblclick', (event) => {
    if (isBar(event)) tell({ kind: 'toggleMaximize' });
  });

  const { host, root } = addLayer(`
    div { position: fixed; pointer-events: auto }
    .n, .s { left: 0; right: 0; height: 4px; cursor: ns-resize }
    .e, .w { top: 0; bottom: 0; width: 4px; cursor: ew-resize }
    .ne, .nw, .se, .sw { width: 10px; height: 10px }
    .n, .ne, .nw { top: 0 } .s, .se, .sw { bottom: 0 } .e, .ne, .se { right: 0 } .w, .nw, .sw { left: 0 }
    .ne, .sw { cursor: nesw-resize } .nw, .se { cursor: nwse-resize }
  `);
  host.style.pointerEvents = 'none';
  host.ariaHidden = 'true';
  // The corners come last, so they lie over the ends of the sides and win there.
  for (const grip of ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const) {
    const border = Object.assign(document.createElement('div'), { className: grip });
    border.addEventListener('pointerdown', (event) => {
      event.stopPropagation();
      if (event.button === 0) tell({ kind: 'grip', grip });
    });
    root.append(border);
  }
  const hideWhenMaximized = (): void => {
    const isMaximized = outerWidth >= screen.availWidth && outerHeight >= screen.availHeight;
    host.style.display = isMaximized ? 'none' : '';
  };
  window.addEventListener('resize', hideWhenMaximized);
  // Called once by hand, since a window that starts maximized may send no "resize".
  hideWhenMaximized();
}
