import { defaultTreeAdapter, Parser, type DefaultTreeAdapterMap, type Token } from 'parse5';
import { cssNestingDepth } from './cssNestingDepth';

/** Maximum number of levels, twice as many as browsers keep. With some thousand levels, browsers take minutes or crash. */
const MAX_DEPTH = 1000;

/** Per element. Real pages have some dozens at most. */
const MAX_ATTRIBUTES = 1000;

/**
 * Maximum number of reopened elements. In each new paragraph, parsers open unclosed elements such as `<b>` again, so a small page
 * can have millions of them; real letters have about a hundred at most.
 */
const MAX_REOPENED = 100_000;

const count = (text: string, sign: RegExp): number => text.match(sign)?.length ?? 0;

/**
 * Whether style rules are nested too deep. Many brackets alone do not prove it: large newsletters have thousands of rules, but
 * hardly any nested ones.
 */
const isTooDeep = (css: string): boolean =>
  count(css, /[{([]/g) > MAX_DEPTH && cssNestingDepth(css) > MAX_DEPTH;

/** Private members of the tokenizer that its types leave out. */
interface TokenizerInternals {
  readonly currentToken: { readonly attrs?: readonly unknown[] } | null;
  _createAttr(start: string): void;
}

class ComplexityMeter extends Parser<DefaultTreeAdapterMap> {
  isTooComplex = false;
  private reopened = 0;

  constructor(private readonly sheets = new Map<unknown, string[]>()) {
    /** To save memory, keeps only the parent of each element and the text of style sheets. */
    const treeAdapter: typeof defaultTreeAdapter = {
      ...defaultTreeAdapter,
      createElement: (name, namespace, attributes) => {
        // A reopened element has the attributes of its earlier tag, not those of the current one.
        const isReopened = (this.currentToken as Token.TagToken | null)?.attrs !== attributes;
        if (isReopened && ++this.reopened > MAX_REOPENED) this.stop();
        return defaultTreeAdapter.createElement(name, namespace, attributes);
      },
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
    // Stops at an element with too many attributes, because parsers and HTML cleaners take quadratic time for them.
    const tokenizer = this.tokenizer as unknown as TokenizerInternals;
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
      // Cleaning the page removes these comment marks, which can change how the rest is nested.
      if (isTooDeep(css) || isTooDeep(css.replace(/<!--|-->/g, ''))) this.isTooComplex = true;
    }
  }

  private stop(): void {
    this.isTooComplex = true;
    this.tokenizer.pause();
  }
}

/**
 * Whether a page has more nested or reopened elements, more nested style rules, or more attributes in one element than any real
 * letter. Browsers could hang or crash on it.
 */
export function isHtmlTooComplex(html: string): boolean {
  const meter = new ComplexityMeter();
  meter.tokenizer.write(html, true);
  return meter.isTooComplex;
}
