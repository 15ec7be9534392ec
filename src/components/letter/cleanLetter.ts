import createPurifier, { type Config } from 'dompurify';
import { parseCidAddress, withLetter } from '../../shared/mail/cidAddress';
import { withFewMarks } from '../../shared/text/foldText';
import { isHarmlessPicture } from '../../shared/files/pictures';
import { dropSlowStyles } from './dropSlowStyles';

/** Put before the names that a letter gives its parts, so that they stand for nothing else in the document. */
const OWN_NAMES = 'user-content-';

const RULES: Config = {
  USE_PROFILES: { html: true },
  WHOLE_DOCUMENT: true,
  SANITIZE_NAMED_PROPS: true,
  // What somebody could type into, what plays, and what only scripts make use of. Texts inside stay.
  FORBID_TAGS: [
    ...['form', 'input', 'button', 'select', 'textarea', 'dialog', 'menu', 'marquee'],
    ...['audio', 'video', 'source', 'track', 'template', 'slot'],
  ],
  // Letters that bring a dark ground in this old way write in white on it.
  ADD_ATTR: ['text', 'rules', 'frame', 'bordercolor', 'hspace', 'vspace'],
  FORBID_ATTR: ['srcset', 'autofocus', 'tabindex', 'popover', 'popovertarget', 'contenteditable'],
};

/** The kinds of links that a letter may hold; "#" leads to another place in it. */
const LINK = /^\s*(https?:|mailto:|#)/i;
const PICTURE = /^\s*(https?:|cid:)/i;

/** Rows that span more make the browser lay out millions of cells. */
const MOST_SPANNED = 99;

/** Fields that show what was typed into them. */
const TYPED = /^(text|email|tel|url|number|search|date|datetime-local|month|week|time)$/;

const QUOTED_OR_NAMED = /"[^"]*"|'[^']*'|#/g;

/** Sheets name parts as the document does. Within braces the same sign begins a colour. */
function withOwnNames(css: string): string {
  const pieces = css.split('{');
  const last = pieces.pop()!;
  const named = pieces.map((piece) => {
    const start = Math.max(piece.lastIndexOf('}'), piece.lastIndexOf(';')) + 1;
    const selectors = piece.slice(start);
    return (
      piece.slice(0, start) +
      selectors.replace(QUOTED_OR_NAMED, (part) => (part === '#' ? `#${OWN_NAMES}` : part))
    );
  });
  return [...named, last].join('{');
}

const purifier = createPurifier(window);

purifier.addHook('uponSanitizeElement', (node, { tagName }) => {
  // Some mail programs hide their style sheets from browsers of the last century, and notes in others speak of "<td>". A sheet with
  // markup counts as an attack.
  if (tagName === 'style') {
    const css = (node.textContent ?? '').replace(/<!--|-->/g, '').replace(/<(?=[/\w!])/g, '< ');
    node.textContent = withOwnNames(css);
  }
  if (node instanceof Text && node.data.length > 30) node.data = withFewMarks(node.data);
  // Letters of web forms: what was filled in stays when the field goes, and apart: "10" and "000" are not "10000". Newsletters move
  // their menus by hidden boxes to tick.
  if (node instanceof HTMLInputElement && TYPED.test(node.type) && node.defaultValue)
    node.after(` ${node.defaultValue} `);
  if (node instanceof HTMLSelectElement)
    node.textContent = ` ${Array.from(node.selectedOptions, ({ text }) => text).join(', ')} `;
});

purifier.addHook('afterSanitizeAttributes', (element) => {
  for (const name of ['href', 'usemap']) {
    const address = element.getAttribute(name);
    if (address === null) continue;
    if (!LINK.test(address)) element.removeAttribute(name);
    else if (address.startsWith('#')) element.setAttribute(name, `#${OWN_NAMES}${address.slice(1)}`);
  }
  // White letters on a picture, which is not shown.
  if (element.matches('[background]:not([bgcolor])')) element.removeAttribute('text');
  for (const name of ['src', 'background']) {
    const address = element.getAttribute(name);
    if (address !== null && !PICTURE.test(address) && !isHarmlessPicture(address))
      element.removeAttribute(name);
  }
  for (const name of ['colspan', 'rowspan'])
    if (Number(element.getAttribute(name)) > MOST_SPANNED) element.setAttribute(name, `${MOST_SPANNED}`);
});

function clean(html: string): HTMLElement {
  const root = purifier.sanitize(html, { ...RULES, RETURN_DOM: true }) as HTMLElement;
  // A page of frames has none.
  if (!root.querySelector('body')) root.append(root.ownerDocument.createElement('body'));
  dropSlowStyles(root);
  return root;
}

/** Gives the pictures of a text other addresses, or none. */
function readdress(root: Element, change: (address: string) => string | undefined): void {
  for (const picture of root.querySelectorAll('img[src]')) {
    const address = change(picture.getAttribute('src')!.trim());
    if (address === undefined) picture.removeAttribute('src');
    else picture.setAttribute('src', address);
  }
}

const isOwn = (address: string): boolean => /^cid:/i.test(address);

/** The class of the words that stand for pictures from elsewhere. */
export const HELD_BACK = 'held-back-picture';

/** Smaller ones part other things, or tell a sender that his letter was opened. */
const LEAST_PICTURE = 8;

function sayHeldBack(picture: HTMLElement): void {
  const isSmall = (['width', 'height'] as const).some(
    (name) => Number.parseFloat(picture.style[name] || (picture.getAttribute(name) ?? '')) < LEAST_PICTURE,
  );
  if (isSmall) return;
  const word = picture.ownerDocument.createElement('span');
  word.className = HELD_BACK;
  const name = picture.getAttribute('alt')?.trim();
  word.textContent = name ? `Картинка не загружена: ${name}` : 'Картинка не загружена';
  picture.replaceWith(word);
}

/**
 * HTML from outside as a whole document to be shown: nothing in it runs, and words stand for pictures from elsewhere. With the
 * id of the stored letter its own pictures are looked for in that letter alone.
 */
export function cleanLetter(html: string, previewId?: number): HTMLElement {
  const root = clean(html);
  const fromElsewhere = [...root.querySelectorAll('img')].filter((picture) =>
    /^\s*http/i.test(picture.getAttribute('src') ?? ''),
  );
  readdress(root, (address) => {
    if (/^http/i.test(address)) return undefined;
    return isOwn(address) && previewId ? withLetter(address, previewId) : address;
  });
  fromElsewhere.forEach(sayHeldBack);
  return root;
}

/**
 * HTML from outside as a document to be edited, stored or sent: it names its pictures as letters do. Those of letters that it may
 * take them from still say whose they are.
 */
export function cleanForEditing(
  html: string,
  mayTakeFrom: (previewId: number) => boolean = () => false,
): HTMLElement {
  const root = clean(html);
  readdress(root, (address) => {
    const { cid, previewId } = parseCidAddress(address) ?? {};
    return !isOwn(address) || (previewId && mayTakeFrom(previewId)) ? address : `cid:${cid ?? ''}`;
  });
  return root;
}

export const bodyOf = (root: HTMLElement): HTMLElement => root.querySelector('body')!;
