/*
 * Rebuilds an HTML tree as new nodes in the body of a separate document, so the result holds only
 * what is made or copied on purpose. `rebuilt` deals with texts, pictures and skipped nodes and
 * hands other elements to `rebuiltElement`, which calls it again for the children. What an element
 * means for its content goes down in `Around`; finished nodes come back up as lists, since one
 * node may turn into none or several. Lines are tidied and tables fitted only once the whole body
 * stands.
 */
import { type Around, BEGINNING } from './around';
import { fitTables } from './fitTables';
import { copyAttributes } from './keptAttributes';
import { boxStyles } from './keptBoxes';
import { keptPicture } from './keptPicture';
import { copyWidth } from './keptSizes';
import { textStyles } from './keptStyles';
import { isBlock, isList, isRaised, linesOf, tagFor, UNREAD } from './kinds';
import { beginsLine, isApart, type Layout, raisedBy, whiteSpaceIn } from './layout';
import { plainCharacters } from './plainCharacters';
import { tidyLines } from './tidyLines';

/**
 * Searches at any depth, because a block may also sit inside a span.
 */
const holdsBlock = (node: Node): boolean =>
  node.nodeType === Node.ELEMENT_NODE &&
  (isBlock((node as Element).localName) || Array.from(node.childNodes).some(holdsBlock));

/**
 * A text from outside as the user may sign it: what is not known to leave all of it in view does not survive, and what it hid
 * stands openly. The result is made anew from the little that is allowed. `layoutOf` tells how the text was shown, where that
 * is known better than from the styles of its own elements.
 */
export function unhide(
  root: Element,
  layoutOf: (element: HTMLElement) => Layout = ({ style }) => style,
): HTMLElement {
  // A document of its own loads no pictures or styles.
  const page = document.implementation.createHTMLDocument('');

  function make(tag: string, children: readonly Node[], css: readonly string[] = []): HTMLElement {
    const made = page.createElement(tag);
    if (css.length > 0) made.setAttribute('style', css.join('; '));
    made.append(...children);
    return made;
  }

  function textAsTyped(text: string): readonly Node[] {
    return text.split(/\r\n?|\n/).flatMap((line, place) => {
      // Outside of `pre`, blanks in a row would shrink to one. Of three, the first two become
      // no-break spaces and the last stays, so the line can still wrap there.
      const shown = page.createTextNode(line.replace(/ (?= )|^ /g, '\u00a0'));
      return place > 0 ? [make('br', []), shown] : [shown];
    });
  }

  function rebuilt(node: Node, around: Around): readonly Node[] {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = plainCharacters(node.nodeValue!);
      return around.whiteSpace === 'kept' ? textAsTyped(text) : [page.createTextNode(text)];
    }
    const element = node as HTMLElement;
    if (node.nodeType !== Node.ELEMENT_NODE || UNREAD.has(element.localName)) return [];
    const layout = layoutOf(element);
    if (element.localName !== 'img') return rebuiltElement(element, layout, around);
    const picture = keptPicture(element, page);
    if (!picture) return [];
    return beginsLine(layout, around) ? [make('div', [picture])] : [picture];
  }

  function rebuiltElement(element: HTMLElement, layout: Layout, around: Around): readonly Node[] {
    const known = tagFor(element.localName, layout, around);
    if (known === 'br') return [make(known, [])];
    const isLine = isBlock(known) || beginsLine(layout, around);
    const text = textStyles(element, around);
    const box = isLine ? boxStyles(element, layout, around, text.fontSize) : undefined;
    const tag = isLine && (known === 'span' || box?.isTooDeep) ? 'div' : known;
    const raised = isLine || around.isRaised || isRaised(tag) ? undefined : raisedBy(layout, text.fontSize);
    const lines = linesOf(element);
    // `isList` and `areAllBlocks` describe this element alone, so an `li` inside a `div` inside a
    // `ul` becomes a `div`. Underlined, struck and raised stay true for everything below.
    const inner: Around = {
      fontSize: text.fontSize,
      smallest: lines.isUnderlined || lines.isStruck ? text.fontSize : around.smallest,
      isUnderlined: around.isUnderlined || lines.isUnderlined,
      isStruck: around.isStruck || lines.isStruck,
      isRaised: around.isRaised || isRaised(tag) || raised !== undefined,
      gaps: box?.gaps ?? around.gaps,
      whiteSpace: whiteSpaceIn(element, layout, around),
      areAllBlocks: /flex|grid/.test(layout.display),
      isList: isList(tag),
    };
    const children = Array.from(element.childNodes).flatMap((child) => rebuilt(child, inner));
    const content = raised ? [make(raised, children)] : children;

    // A paragraph ends where a block begins.
    const finalTag = tag === 'p' && content.some(holdsBlock) ? 'div' : tag;
    // A `b` shown as a block stays a `b` but gets a `div` around it, which then carries the box
    // styles.
    const isWrapped = isLine && !isBlock(tag);
    const made = make(finalTag, content, [...text.css, ...(isWrapped ? [] : (box?.css ?? []))]);
    copyAttributes(element, made, layout);
    if (/^(table|t[dh])$/.test(tag)) copyWidth(element, made);
    if (isLine) return [isWrapped ? make('div', [made], box?.css) : made];
    // A span without attributes says nothing, so its content takes its place. Appending those
    // nodes further up moves them out of `made`.
    const parts = tag === 'span' && made.attributes.length === 0 ? content : [made];
    // A left margin of 3px and a padding of 2px make 5px, enough for a real blank.
    const gap = (side: 'left' | 'right'): readonly Node[] =>
      isApart(element, layout, side, text.fontSize) ? [page.createTextNode(' ')] : [];
    return [...gap('left'), ...parts, ...gap('right')];
  }

  const { body } = page;
  for (const child of root.childNodes) body.append(...rebuilt(child, BEGINNING));
  // `tidyLines` shortens runs of line breaks within one text node, so neighbouring texts must be
  // joined first.
  body.normalize();
  tidyLines(body);
  fitTables(body);
  return body;
}
