import { defaultTreeAdapter, Parser, type DefaultTreeAdapterMap } from 'parse5';

/** Twice as many as browsers keep. Beyond some thousands they need minutes for a letter. */
const MAX_DEPTH = 1000;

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

  override onItemPush(...pushed: Parameters<Parser<DefaultTreeAdapterMap>['onItemPush']>): void {
    super.onItemPush(...pushed);
    if (this.openElements.stackTop < MAX_DEPTH) return;
    this.isTooDeep = true;
    this.tokenizer.pause();
  }
}

/** Whether a browser would open more elements within one another than any honest letter has. */
export function isNestedTooDeep(html: string): boolean {
  // Nearly all letters have fewer elements.
  let tags = 0;
  for (let at = html.indexOf('<'); at >= 0 && tags <= MAX_DEPTH; at = html.indexOf('<', at + 1)) tags++;
  if (tags <= MAX_DEPTH) return false;
  const meter = new DepthMeter({ treeAdapter: adapter, scriptingEnabled: false });
  meter.tokenizer.write(html, true);
  return meter.isTooDeep;
}
