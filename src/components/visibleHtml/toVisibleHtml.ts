import { copyStyles } from './allowedStyles';
import { BLOCKS, copyAttributes, INLINE, NEVER_SHOWN, numberingOf, OTHER_BLOCKS } from './allowedTags';
import { fixNestedElements } from './fixNestedElements';
import { fitTables } from './fitTables';
import { plainCharacters } from './plainCharacters';
import { tidyLines } from './tidyLines';
import { toPixels } from './toPixels';

/** Parts that were never meant to be seen, such as the preview line of a newsletter. */
const isHidden = ({ hidden, style }: HTMLElement): boolean =>
  Boolean(hidden) ||
  style.display === 'none' ||
  style.visibility === 'hidden' ||
  parseFloat(style.maxHeight) === 0;

const isFlexible = (element: HTMLElement | null): boolean => /flex|grid/.test(element?.style.display ?? '');

/** Whether the element begins a new line. "10" and "000" on two lines must not become "10000". */
const beginsLine = (element: HTMLElement): boolean =>
  !/^(inline.*|contents|ruby.*|)$/.test(element.style.display) ||
  /left|right/.test(element.style.float) ||
  /absolute|fixed/.test(element.style.position) ||
  isFlexible(element.parentElement);

const LEAST_GAP_PX = 4;

/** Whether there is a gap between an inline element and the word beside it. */
const isApart = ({ style }: HTMLElement, side: 'left' | 'right'): boolean =>
  style.display.startsWith('inline-') ||
  (toPixels(style.getPropertyValue(`margin-${side}`)) || 0) +
    (toPixels(style.getPropertyValue(`padding-${side}`)) || 0) >=
    LEAST_GAP_PX;

/** Tags for values of `vertical-align`, so that "10²" does not become "102". */
const RAISED: Readonly<Record<string, string>> = { super: 'sup', sub: 'sub' };

function tagFor(element: HTMLElement, isLine: boolean): string {
  const { localName: name } = element;
  if (name === 'ul' && numberingOf(element)) return 'ol';
  if (BLOCKS.has(name) || (INLINE.has(name) && name !== 'span')) return name;
  return isLine ? 'div' : 'span';
}

/**
 * Rebuilds HTML from outside so that the user sees all of the text that they sign. Hidden elements are removed. The text of all
 * others is kept, but only those tags, attributes and styles that cannot hide anything.
 */
export function toVisibleHtml(root: HTMLElement): HTMLElement {
  // A separate document loads no pictures or styles.
  const page = document.implementation.createHTMLDocument('');
  const add = (to: Element, tag: string): HTMLElement => to.appendChild(page.createElement(tag));

  /** `isTyped` keeps line breaks and spaces as they are in the source. */
  function copyText(text: string, to: HTMLElement, isTyped: boolean): void {
    if (!isTyped) return to.append(text);
    text.split(/\r\n?|\n/).forEach((line, place) => {
      if (place > 0) add(to, 'br');
      to.append(line.replaceAll('\t', '    ').replace(/ (?= )|^ /g, '\u00a0'));
    });
  }

  function copyContent(from: Element, to: HTMLElement, isTyped: boolean): void {
    for (const node of from.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) copyText(plainCharacters(node.nodeValue!), to, isTyped);
      else if (node.nodeType === Node.ELEMENT_NODE) copyElement(node as HTMLElement, to, isTyped);
    }
  }

  function copyElement(element: HTMLElement, to: HTMLElement, isTyped: boolean): void {
    const { localName: name, style } = element;
    if (NEVER_SHOWN.has(name) || isHidden(element)) return;
    const isBlock = BLOCKS.has(name) || OTHER_BLOCKS.has(name);
    const isLine = isBlock || beginsLine(element);
    const tag = tagFor(element, isLine);
    const made = page.createElement(tag);
    copyAttributes(element, made);
    copyStyles(element, made, isLine);
    const isPictureFromWeb = name === 'img' && !made.hasAttribute('src');
    const isBare = isPictureFromWeb || (tag === 'span' && made.attributes.length === 0);
    const place = isLine && !BLOCKS.has(tag) ? add(to, 'div') : to;
    if (place !== to) place.style.textAlign = made.style.textAlign;
    if (!isLine && isApart(element, 'left')) place.append(' ');
    const inside = isBare ? place : place.appendChild(made);
    if (isPictureFromWeb) {
      const words = plainCharacters(element.getAttribute('alt') ?? '').trim();
      if (words) place.append(`[${words}]`);
    }
    const raised = RAISED[style.verticalAlign];
    const isTypedInside = style.whiteSpace ? /pre|break-spaces/.test(style.whiteSpace) : isTyped;
    copyContent(element, raised && !isLine ? add(inside, raised) : inside, name !== 'pre' && isTypedInside);
    if (!isLine && isApart(element, 'right')) place.append(' ');
  }

  const { body } = page;
  copyElement(root, body, false);
  body.normalize();
  fixNestedElements(body);
  tidyLines(body);
  fitTables(body);
  // Callers use only the content of the returned element. Normally, that is the content of the outer `div`. But if this `div` has
  // styles for the whole text, it must itself be part of the content.
  const whole = body.firstElementChild as HTMLElement | null;
  return whole?.attributes.length === 0 ? whole : body;
}
