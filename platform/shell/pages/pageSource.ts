/*
 * Builds the text of one script from the functions in `parts` and a call of `installPage` that
 * receives them together with the setup and the window's own script.
 */
import { addLayer } from './inPage/addLayer';
import { connectPage } from './inPage/connectPage';
import { makeMovableAndResizable } from './inPage/makeMovableAndResizable';
import { guardPage } from './inPage/guardPage';
import { installPage } from './inPage/installPage';
import { isNameAllowed } from './inPage/isNameAllowed';
import { makeMenus } from './inPage/makeMenus';
import { packBytes, unpackBytes } from './inPage/packBytes';
import type { PageSetup } from './pageProtocol';

const parts = {
  addLayer,
  connectPage,
  makeMovableAndResizable,
  guardPage,
  isNameAllowed,
  makeMenus,
  packBytes,
  unpackBytes,
};
export type PageParts = typeof parts;

/** Returns the script that runs first in every page. `script` is that of `WindowOptions`. */
export function pageSource(setup: PageSetup, script: string): string {
  // `toString` carries over only a function's own text, so a part cannot use imports or variables
  // of its module.
  const texts = Object.entries(parts).map(([name, part]) => `${name}: ${part.toString()}`);
  // The line break lets `script` end in a `//` comment without swallowing the closing brace.
  return `(${installPage.toString()})(${JSON.stringify(setup)}, { ${texts.join(',\n')} }, (link) => {${script}\n});`;
}
