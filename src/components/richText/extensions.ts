import { Extension, type Extensions, Mark } from '@tiptap/core';
import Image from '@tiptap/extension-image';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import TextAlign from '@tiptap/extension-text-align';
import { TextStyleKit } from '@tiptap/extension-text-style';
import StarterKit from '@tiptap/starter-kit';
import { Link } from '@tiptap/extension-link';
import { parseCidAddress, addLetterToCid } from '../../shared/mail/cidAddress';

/** Returns an attribute that stores the named styles of an element. Others are dropped, as they could cover nearby content. */
const styles = (...names: readonly string[]) => ({
  default: null,
  parseHTML: ({ style }: HTMLElement): string | null =>
    names
      .map((name) => [name, style.getPropertyValue(name)])
      .filter(([, value]) => value && !/url\(/i.test(value))
      .map(([name, value]) => `${name}: ${value}`)
      .join('; ') || null,
});

const CELL_STYLES = styles(
  ...['border-top', 'border-right', 'border-bottom', 'border-left', 'background-color', 'padding'],
  ...['width', 'height', 'vertical-align', 'white-space'],
);

/** Superscript and subscript, which keep "10²" in pasted text from becoming "102". The toolbar has no buttons for them. */
const RAISED_AND_LOWERED = (['sup', 'sub'] as const).map((tag) =>
  Mark.create({
    name: tag,
    excludes: 'sup sub',
    parseHTML: () => [{ tag }, { style: `vertical-align=${tag === 'sup' ? 'super' : 'sub'}` }],
    renderHTML: () => [tag, 0],
  }),
);

const Direction = Extension.create({
  name: 'direction',
  addGlobalAttributes: () => [
    {
      types: ['paragraph', 'heading'],
      attributes: {
        dir: {
          default: null,
          parseHTML: (element: HTMLElement) => element.closest('[dir]')?.getAttribute('dir') ?? null,
        },
      },
    },
  ],
});

const Margins = Extension.create({
  name: 'margins',
  addGlobalAttributes: () => [
    {
      types: ['paragraph', 'heading'],
      attributes: {
        margin: {
          default: null,
          parseHTML: ({ style }: HTMLElement) => style.margin || null,
          renderHTML: ({ margin }) => (margin ? { style: `margin: ${String(margin)}` } : {}),
        },
      },
    },
  ],
});

/** Keeps the numbers of list items, because the text may refer to them. */
const ItemNumbers = Extension.create({
  name: 'itemNumbers',
  addGlobalAttributes: () => [
    { types: ['listItem'], attributes: { value: { default: null, keepOnSplit: false } } },
  ],
});

/** Writes links exactly as in `DEFAULT_SIGN_HTML`, so that the editor does not change this signature unless the user does. */
const LetterLink = Link.extend({
  inclusive: false,
  renderHTML: ({ HTMLAttributes }) => ['a', { href: String(HTMLAttributes.href), target: '_self' }, 0],
}).configure({ openOnClick: false, autolink: false, linkOnPaste: false });

/** Returns the attribute for the width or height of a picture. `more` adds styles, such as `object-fit` against distortion. */
const sizeOf = (name: 'width' | 'height', more = '') => ({
  default: null,
  parseHTML: (element: HTMLElement): string | null => {
    const attribute = element.getAttribute(name);
    return element.style[name] || (attribute && (/\D/.test(attribute) ? attribute : `${attribute}px`));
  },
  renderHTML: (attributes: Record<string, unknown>) =>
    attributes[name] ? { style: `${name}: ${String(attributes[name])}${more}` } : {},
});

/** Adds the id of the letter to the "cid:" address of a picture, or else the window could not load the picture. */
export const shownAddress = (address: string, previewId: number | undefined): string => {
  const picture = parseCidAddress(address);
  return previewId && picture && !picture.previewId ? addLetterToCid(address, previewId) : address;
};

const pictureOf = (previewId: number | undefined) =>
  Image.extend({
    addAttributes() {
      // `toVisibleHtml` removes the original alternative text, because the user would send it without seeing it. The default for
      // `alt` replaces it.
      return {
        ...this.parent?.(),
        alt: { default: 'Image' },
        height: sizeOf('height', '; object-fit: contain'),
        width: sizeOf('width'),
      };
    },
    addNodeView:
      () =>
      ({ HTMLAttributes }) => {
        const dom = document.createElement('img');
        for (const [name, value] of Object.entries(HTMLAttributes))
          if (value) dom.setAttribute(name, String(value));
        dom.src = shownAddress(String(HTMLAttributes.src), previewId);
        return { dom };
      },
  }).configure({ inline: true, allowBase64: true });

/** All extensions of the editor. `previewId` is the stored letter whose pictures are shown. */
export const letterExtensions = (previewId?: number): Extensions => [
  // Without this style, other mail programs would not wrap long lines.
  StarterKit.configure({ link: false, codeBlock: { HTMLAttributes: { style: 'white-space: pre-wrap' } } }),
  LetterLink,
  TextStyleKit,
  TextAlign.configure({ types: ['paragraph', 'heading'] }),
  Margins,
  Direction,
  ItemNumbers,
  ...RAISED_AND_LOWERED,
  pictureOf(previewId),
  Table.extend({
    addAttributes: () => ({
      style: styles('border-collapse', 'width', 'border', 'background-color'),
      border: { default: null },
      cellpadding: { default: null },
      cellspacing: { default: null },
    }),
    renderHTML: ({ HTMLAttributes }) => ['table', HTMLAttributes, ['tbody', 0]],
    // Tiptap's own view puts a `div` around the table and ignores text that the browser inserts there. The user would see this
    // text, but it would not be sent.
    addNodeView: () => null,
  }),
  TableRow.extend({ addAttributes: () => ({ style: styles('height') }) }),
  ...[TableCell, TableHeader].map((cell) =>
    cell.extend({
      addAttributes() {
        // `style` contains the width of a cell, so `colwidth` is not written.
        return { ...this.parent?.(), style: CELL_STYLES, colwidth: { default: null, rendered: false } };
      },
    }),
  ),
];
