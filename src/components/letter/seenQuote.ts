import { applySheets } from '../unhide/applySheets';
import { unhide } from '../unhide/unhide';
import { cleanForEditing } from './cleanLetter';
import { EMPTY_PAGE, fillPage } from './letterPage';
import { seenText } from './seenText';

const textsOf = (page: Document): Text[] => {
  const walker = page.createTreeWalker(page.body, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts.filter(({ data, parentElement }) => data.trim() && !parentElement!.matches('style'));
};

/** So long whoever has begun to write waits for his next letter to appear. */
const TURN_MS = 50;

/** Lets the window answer keys and clicks. */
const pause = (): Promise<void> => new Promise((resolve) => setTimeout(resolve));

/** All texts are looked at before the first one goes. Of a long letter there are thousands. */
async function unseenTexts(page: Document): Promise<readonly Text[]> {
  await pause();
  const isSeen = seenText(page);
  const unseen: Text[] = [];
  let end = performance.now() + TURN_MS;
  for (const text of textsOf(page)) {
    if (performance.now() > end) {
      await pause();
      end = performance.now() + TURN_MS;
    }
    if (!isSeen(text)) unseen.push(text);
  }
  return unseen;
}

const unseenParts = (page: Document): readonly Element[] =>
  [...page.body.querySelectorAll('img, table, div, p')].filter(
    (part) =>
      page.defaultView!.getComputedStyle(part).display === 'none' ||
      (part.matches('img') && !part.checkVisibility({ opacityProperty: true, visibilityProperty: true })),
  );

/** The colours of a letter's page go along with its text: white letters need their dark ground. */
function keepGround(page: Document): void {
  const { body } = page;
  if (!body.matches('[style], [bgcolor], [text]')) return;
  const { backgroundColor, color } = page.defaultView!.getComputedStyle(body);
  const ground = page.createElement('div');
  Object.assign(ground.style, { backgroundColor, color });
  ground.append(...body.childNodes);
  body.append(ground);
}

function openPage(): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-same-origin');
  frame.srcdoc = EMPTY_PAGE;
  frame.inert = true;
  // Some letters show no more than their window has room for.
  frame.style.cssText = 'position: fixed; left: -10000px; width: 900px; height: 30000px';
  return new Promise((resolve) => {
    frame.onload = () => resolve(frame);
    document.body.append(frame);
  });
}

/**
 * A quoted letter as its reader sees it, to be shown and sent in an answer: whoever signs that must not sign a sentence that
 * was hidden from him. What is still there then stands openly, whatever was tried with it.
 */
export async function seenQuote(html: string): Promise<string> {
  const frame = await openPage();
  try {
    const page = frame.contentDocument!;
    // Fonts that come later would have it laid out once more.
    fillPage(
      page,
      cleanForEditing(html, () => true),
      '',
    );
    keepGround(page);
    for (const part of [...(await unseenTexts(page)), ...unseenParts(page)]) part.remove();
    applySheets(page.body);
    return unhide(page.body, (element) => page.defaultView!.getComputedStyle(element)).innerHTML;
  } finally {
    frame.remove();
  }
}
