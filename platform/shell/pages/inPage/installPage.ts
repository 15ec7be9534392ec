/*
 * Sets up a page from its parts: takes the voice function off the window, builds menus, link and
 * ear, hangs the guards and reports "ready" before the page script gets the link. The order
 * counts: the ear and the guards use the menus, and the ear is in place before "ready" invites
 * calls to it.
 */
import type { PageLink } from '../../types';
import type { PageParts } from '../pageSource';
import type { FromPage, PageEar, PageSetup } from '../pageProtocol';

export function installPage(setup: PageSetup, parts: PageParts, script: (link: PageLink) => void): void {
  const globals = window as unknown as Record<string, unknown>;
  const speak = globals[setup.voice] as (text: string) => void;
  delete globals[setup.voice];
  // Frames get no connection to this program, so that HTML in them, such as a letter, cannot send messages.
  if (window !== window.top) return;

  const tell = (message: FromPage): void => speak(JSON.stringify(message));
  // With scripting off, setup ends here: no ear is defined and `script` is not called.
  if (matchMedia('(scripting: none)').matches) return tell({ kind: 'scriptsOff' });
  const menus = parts.makeMenus(parts, tell);
  const { link, ear } = parts.connectPage(setup, parts, tell);
  const wholeEar: PageEar = {
    ...ear,
    menu: (id, entries) => menus.show(entries, (choice) => tell({ kind: 'menu', id, choice })),
  };
  Object.defineProperty(window, setup.ear, { value: wholeEar });
  parts.guardPage(setup, menus, tell);
  if (setup.isFrameless) {
    document.addEventListener('DOMContentLoaded', () => parts.makeMovableAndResizable(setup, parts, tell));
  }
  tell({
    kind: 'ready',
    screen: { width: screen.availWidth, height: screen.availHeight, scale: devicePixelRatio },
  });
  script(link);
}
