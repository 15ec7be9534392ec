import createPurifier, { type Config } from 'dompurify';
import { parseCidAddress, addLetterToCid } from '../../shared/mail/cidAddress';
import { withFewMarks } from '../../shared/text/foldText';
import { isHarmlessPicture } from '../../shared/files/pictures';
import { keepUsualStyles } from './keepUsualStyles';

/** The purifier adds this prefix to ids and names in letters, so that they cannot clash with properties of the document. */
const OWN_NAMES = 'user-content-';

const RULES: Config = {
  USE_PROFILES: { html: true },
  WHOLE_DOCUMENT: true,
  SANITIZE_NAMED_PROPS: true,
  // Form fields, media, and elements that only scripts use. The text inside them is kept, except in `audio`, `video` and
  // `template`.
  FORBID_TAGS: [
    ...['form', 'input', 'button', 'select', 'textarea', 'dialog', 'menu', 'marquee'],
    ...['audio', 'video', 'source', 'track', 'template', 'slot'],
  ],
  // Old attributes for the look of a page. Without `text`, a letter with a dark background would lose its white text colour.
  ADD_ATTR: ['text', 'rules', 'frame', 'bordercolor', 'hspace', 'vspace'],
  // Browsers need quadratic time to number nested lists that are `reversed`.
  FORBID_ATTR: ['srcset', 'autofocus', 'tabindex', 'popover', 'popovertarget', 'contenteditable', 'reversed'],
};

/** Links that a letter may contain. "#" leads to a place in the same letter. */
const LINK = /^\s*(https?:|mailto:|#)/i;
const PICTURE = /^\s*(https?:|cid:)/i;

/** Limit for `colspan` and `rowspan`: larger values make the browser lay out millions of cells. */
const MOST_SPANNED = 99;

/** Types of input fields that show their value as text. */
const TYPED = /^(text|email|tel|url|number|search|date|datetime-local|month|week|time)$/;

const purifier = createPurifier(window);

purifier.addHook('uponSanitizeElement', (node, { tagName }) => {
  // The purifier removes style sheets that contain markup. But some mail programs wrap theirs in an HTML comment for very old
  // browsers, and others mention tags such as "<td>" in CSS comments. Change both here, so that these style sheets are kept.
  if (tagName === 'style')
    node.textContent = (node.textContent ?? '').replace(/<!--|-->/g, '').replace(/<(?=[/\w!])/g, '< ');
  if (node instanceof Text && node.data.length > 30) node.data = withFewMarks(node.data);
  // Letters with forms: the value stays when its field is removed. The spaces keep "10" and "000" from becoming "10000".
  // Checkboxes are left out, because newsletters use hidden ones to open menus.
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
  // The background picture is not shown, so white text that was meant for it could not be read.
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
  // Pages with a frameset have no body.
  if (!root.querySelector('body')) root.append(root.ownerDocument.createElement('body'));
  keepUsualStyles(root, OWN_NAMES);
  return root;
}

/** Replaces the addresses of all pictures. If `change` returns undefined, the picture loses its address. */
function readdress(root: Element, change: (address: string) => string | undefined): void {
  for (const picture of root.querySelectorAll('img[src]')) {
    const address = change(picture.getAttribute('src')!.trim());
    if (address === undefined) picture.removeAttribute('src');
    else picture.setAttribute('src', address);
  }
}

const isOwn = (address: string): boolean => /^cid:/i.test(address);

/** CSS class of the note that replaces a picture from the web. */
export const BLOCKED_PICTURE_CLASS = 'held-back-picture';

/** In pixels. Smaller pictures are spacers or tracking pixels, so no note replaces them. */
const LEAST_PICTURE = 8;

function sayHeldBack(picture: HTMLElement): void {
  const isSmall = (['width', 'height'] as const).some(
    (name) => Number.parseFloat(picture.style[name] || (picture.getAttribute(name) ?? '')) < LEAST_PICTURE,
  );
  if (isSmall) return;
  const word = picture.ownerDocument.createElement('span');
  word.className = BLOCKED_PICTURE_CLASS;
  const name = picture.getAttribute('alt')?.trim();
  word.textContent = name ? `Картинка не загружена: ${name}` : 'Картинка не загружена';
  picture.replaceWith(word);
}

/**
 * Sanitizes untrusted HTML for display and returns the whole document. Notes replace pictures from the web. With the id of a
 * stored letter, "cid:" pictures are taken from that letter only.
 */
export function cleanLetter(html: string, previewId?: number): HTMLElement {
  const root = clean(html);
  const fromElsewhere = [...root.querySelectorAll('img')].filter((picture) =>
    /^\s*http/i.test(picture.getAttribute('src') ?? ''),
  );
  readdress(root, (address) => {
    if (/^http/i.test(address)) return undefined;
    return isOwn(address) && previewId ? addLetterToCid(address, previewId) : address;
  });
  fromElsewhere.forEach(sayHeldBack);
  return root;
}

/**
 * Sanitizes untrusted HTML for editing, storing or sending. A "cid:" address can name a picture of any stored letter, which the
 * user would then send unknowingly. Therefore the id of that letter is removed, unless `mayTakeFrom` allows the letter.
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
