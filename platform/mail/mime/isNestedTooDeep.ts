import { defaultTreeAdapter, Parser, type DefaultTreeAdapterMap, type Token } from 'parse5';

/** Twice as many as browsers keep. Beyond some thousands they need minutes for a letter. */
const MAX_DEPTH = 1000;

/**
 * Nor do large newsletters have half as many in one sheet. Browsers crash over some thousands of rules or functions within one another,
 * and only they can tell where a comment or a text in a sheet ends: so all count.
 */
const MAX_BRACKETS = 3000;

const bracketsIn = (text: string, sign = /[{([]/g): number => text.match(sign)?.length ?? 0;

/** Elements know what they stand in, and nothing else of the page is kept. */
const adapter: typeof defaultTreeAdapter = {
  ...defaultTreeAdapter,
  appendChild: (parent, node) => void (node.parentNode = parent),
  insertBefore: (parent, node) => void (node.parentNode = parent),
  insertText: () => {},
  insertTextBefore: () => {},
};

class DepthMeter extends Parser<DefaultTreeAdapterMap> {
  isTooDeep = false;
  private sheet: unknown;
  private brackets = 0;

  override onStartTag(token: Token.TagToken): void {
    super.onStartTag(token);
    if (token.attrs.some(({ name, value }) => name !== 'src' && bracketsIn(value) > MAX_BRACKETS))
      this.stop();
  }

  override onCharacter(token: Token.CharacterToken): void {
    super.onCharacter(token);
    const { current } = this.openElements;
    if (!current || !('tagName' in current) || current.tagName !== 'style') return;
    if (this.sheet !== current) this.brackets = 0;
    this.sheet = current;
    this.brackets += bracketsIn(token.chars);
    if (this.brackets > MAX_BRACKETS) this.stop();
  }

  override onItemPush(...pushed: Parameters<Parser<DefaultTreeAdapterMap>['onItemPush']>): void {
    super.onItemPush(...pushed);
    if (this.openElements.stackTop >= MAX_DEPTH) this.stop();
  }

  private stop(): void {
    this.isTooDeep = true;
    this.tokenizer.pause();
  }
}

/** Whether a browser would open more elements, or rules of a sheet, within one another than any honest letter has. */
export function isNestedTooDeep(html: string): boolean {
  // Nearly all letters have fewer elements.
  let tags = 0;
  for (let at = html.indexOf('<'); at >= 0 && tags <= MAX_DEPTH; at = html.indexOf('<', at + 1)) tags++;
  if (tags <= MAX_DEPTH && bracketsIn(html, /[{([&]/g) <= MAX_BRACKETS) return false;
  const meter = new DepthMeter({ treeAdapter: adapter, scriptingEnabled: false });
  meter.tokenizer.write(html, true);
  return meter.isTooDeep;
}
