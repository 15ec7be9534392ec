import { defaultTreeAdapter, Parser, type DefaultTreeAdapterMap, type Token } from 'parse5';
import { cssNestingDepth } from './cssNestingDepth';

/** Twice as many as browsers keep. Beyond some thousands they need minutes for a letter, or crash. */
const MAX_DEPTH = 1000;

/** Elements have some dozens at most. */
const MAX_ATTRIBUTES = 1000;

const count = (text: string, sign: RegExp): number => text.match(sign)?.length ?? 0;

/** Large newsletters have thousands of rules in one sheet, but hardly any within one another. */
const isTooDeep = (css: string): boolean =>
  count(css, /[{([]/g) > MAX_DEPTH && cssNestingDepth(css) > MAX_DEPTH;

/** The tokenizer's types do not tell of these. */
interface Inner {
  readonly currentToken: { readonly attrs?: readonly unknown[] } | null;
  _createAttr(start: string): void;
}

class DepthMeter extends Parser<DefaultTreeAdapterMap> {
  isTooDeep = false;

  constructor(private readonly sheets = new Map<unknown, string[]>()) {
    /** Elements know what they stand in, and nothing else of the page is kept but its sheets. */
    const treeAdapter: typeof defaultTreeAdapter = {
      ...defaultTreeAdapter,
      appendChild: (parent, node) => void (node.parentNode = parent),
      insertBefore: (parent, node) => void (node.parentNode = parent),
      insertText: (parent, text) => {
        if (parent.nodeName !== 'style') return;
        const texts = sheets.get(parent);
        if (texts) texts.push(text);
        else sheets.set(parent, [text]);
      },
      insertTextBefore: () => {},
    };
    super({ treeAdapter, scriptingEnabled: false });
    // Parsers and cleaners take time with the square of the attributes of one element.
    const tokenizer = this.tokenizer as unknown as Inner;
    const create = tokenizer._createAttr.bind(tokenizer);
    tokenizer._createAttr = (start) => {
      if ((tokenizer.currentToken?.attrs?.length ?? 0) >= MAX_ATTRIBUTES) this.stop();
      create(start);
    };
  }

  override onStartTag(token: Token.TagToken): void {
    super.onStartTag(token);
    if (token.attrs.some(({ name, value }) => name !== 'src' && isTooDeep(value))) this.stop();
  }

  override onItemPush(...pushed: Parameters<Parser<DefaultTreeAdapterMap>['onItemPush']>): void {
    super.onItemPush(...pushed);
    if (this.openElements.stackTop >= MAX_DEPTH) this.stop();
  }

  override onEof(token: Token.EOFToken): void {
    super.onEof(token);
    for (const texts of this.sheets.values()) {
      const css = texts.join('');
      // What remains when the page is cleaned can mean something else.
      if (isTooDeep(css) || isTooDeep(css.replace(/<!--|-->/g, ''))) this.isTooDeep = true;
    }
  }

  private stop(): void {
    this.isTooDeep = true;
    this.tokenizer.pause();
  }
}

/**
 * Whether a browser would open more elements, or rules of a sheet, within one another than any honest letter has, or find more
 * attributes in one element.
 */
export function isNestedTooDeep(html: string): boolean {
  const meter = new DepthMeter();
  meter.tokenizer.write(html, true);
  return meter.isTooDeep;
}
