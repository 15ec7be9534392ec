import { addLayer } from './inPage/addLayer';
import { connectPage } from './inPage/connectPage';
import { drawFrame } from './inPage/drawFrame';
import { guardPage } from './inPage/guardPage';
import { installPage } from './inPage/installPage';
import { isNameAllowed } from './inPage/isNameAllowed';
import { makeMenus } from './inPage/makeMenus';
import { packBytes, unpackBytes } from './inPage/packBytes';
import type { PageSetup } from './pageProtocol';

const parts = {
  addLayer,
  connectPage,
  drawFrame,
  guardPage,
  isNameAllowed,
  makeMenus,
  packBytes,
  unpackBytes,
};
export type PageParts = typeof parts;

/** The text that every page runs first; `script` is what the window's owner adds. */
export function pageSource(setup: PageSetup, script: string): string {
  const texts = Object.entries(parts).map(([name, part]) => `${name}: ${part.toString()}`);
  return `(${installPage.toString()})(${JSON.stringify(setup)}, { ${texts.join(',\n')} }, (link) => {${script}\n});`;
}
