import { Extension, type Extensions, Mark } from '@tiptap/core';
import Image from '@tiptap/extension-image';
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table';
import TextAlign from '@tiptap/extension-text-align';
import { TextStyleKit } from '@tiptap/extension-text-style';
import StarterKit from '@tiptap/starter-kit';
import { Link } from '@tiptap/extension-link';
import { parseCidAddress, withLetter } from '../../shared/mail/cidAddress';

/** An attribute that holds some of an element's own styles; all others could cover or move what stands around it. */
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

/** "10²" without them is another number. The editor has no buttons for them: they come with pasted texts. */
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

/** Texts speak of their items by number. */
const ItemNumbers = Extension.create({
  name: 'itemNumbers',
  addGlobalAttributes: () => [
    { types: ['listItem'], attributes: { value: { default: null, keepOnSplit: false } } },
  ],
});

/** Written as in `DEFAULT_SIGN_HTML`, so that an unchanged signature is known again. */
const LetterLink = Link.extend({
  inclusive: false,
  renderHTML: ({ HTMLAttributes }) => ['a', { href: String(HTMLAttributes.href), target: '_self' }, 0],
}).configure({ openOnClick: false, autolink: false, linkOnPaste: false });

/** The picture keeps the size that its attributes or its styles give it, and in the letter as well as here it is not stretched. */
const sizeOf = (name: 'width' | 'height', more = '') => ({
  default: null,
  parseHTML: (element: HTMLElement): string | null => {
    const attribute = element.getAttribute(name);
    return element.style[name] || (attribute && (/\D/.test(attribute) ? attribute : `${attribute}px`));
  },
  renderHTML: (attributes: Record<string, unknown>) =>
    attributes[name] ? { style: `${name}: ${String(attributes[name])}${more}` } : {},
});

/** In the window the address of a picture also names its letter; in the text it never does. */
export const shownAddress = (address: string, previewId: number | undefined): string => {
  const picture = parseCidAddress(address);
  return previewId && picture && !picture.previewId ? withLetter(address, previewId) : address;
};

const pictureOf = (previewId: number | undefined) =>
  Image.extend({
    addAttributes() {
      // A text in its place would be sent unseen.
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

/** What a letter or a mail signature may hold. With the id of a stored letter its own pictures are shown. */
export const letterExtensions = (previewId?: number): Extensions => [
  // Other programs would draw long lines out of sight.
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
    // The library's own puts a box around a table, and does not hear of what browsers write into that: it would be seen, but not sent.
    addNodeView: () => null,
  }),
  TableRow.extend({ addAttributes: () => ({ style: styles('height') }) }),
  ...[TableCell, TableHeader].map((cell) =>
    cell.extend({
      addAttributes() {
        // The width of a cell is one of its styles.
        return { ...this.parent?.(), style: CELL_STYLES, colwidth: { default: null, rendered: false } };
      },
    }),
  ),
];
