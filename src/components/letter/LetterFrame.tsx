import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { cleanLetter } from './cleanLetter';
import { fitFrame, fitWidth } from './fitFrame';
import { EMPTY_PAGE, fillPage } from './letterPage';
import { type LetterActions, watchLetter } from './watchLetter';

/** Number of characters above which a letter has a fixed height, because the browser would need seconds to measure it. */
const LONG_LETTER = 1_000_000;

const isLongLetter = (html: string): boolean =>
  html.length > LONG_LETTER && html.replace(/data:image\/[\w+;,/=]+/gi, '').length > LONG_LETTER;

const HEIGHT_OF_LONG_LETTERS = '75vh';

interface LetterFrameProps extends LetterActions {
  /** May be untrusted: `cleanLetter` sanitizes it. */
  readonly html: string;
  /** Id of the stored letter that contains the pictures. */
  readonly previewId?: number;
  readonly title: string;
}

/**
 * Shows untrusted HTML. No scripts run, nothing is loaded from the network, and the content cannot cover or change the rest of
 * the window.
 */
export function LetterFrame({ html, previewId, title, onMailto }: LetterFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  /** Document of the frame. Changes if the frame moves in the DOM, because browsers then reload it. */
  const [page, setPage] = useState<Document>();
  /** What the frame shows now. Kept so that the letter is not rendered again when the user returns to its tab. */
  const filled = useRef<{ page: Document; html: string; previewId?: number }>(undefined);
  const isLong = useMemo(() => isLongLetter(html), [html]);
  /** Scroll position of a long letter. Stored here because the frame loses it while its tab is hidden. */
  const top = useRef(0);
  const writeTo = useEffectEvent(onMailto);

  useEffect(() => {
    const element = frame.current;
    if (!element || !page) return;
    const now = filled.current;
    if (now?.page !== page || now.html !== html || now.previewId !== previewId) {
      fillPage(page, cleanLetter(html, previewId));
      filled.current = { page, html, previewId };
      top.current = 0;
    }
    // Only long letters scroll inside their frame. For others, `scrollTo` would only force the browser to lay out the letter
    // before the frame has its final height.
    if (isLong) page.documentElement.scrollTo(0, top.current);
    const end = new AbortController();
    const { signal } = end;
    const noteScroll = (): void => {
      if (element.clientWidth > 0) top.current = page.documentElement.scrollTop;
    };
    page.addEventListener('scroll', noteScroll, { signal });
    watchLetter(element, page, { onMailto: (link) => writeTo(link) }, signal);

    // The size changes when pictures or fonts have loaded, and when the user resizes the panel.
    const fit = (): void => (isLong ? fitWidth(page) : fitFrame(element));
    page.addEventListener('load', fit, { capture: true, signal });
    const observer = new ResizeObserver(fit);
    observer.observe(element.parentElement!);
    if (!isLong) observer.observe(page.documentElement);
    return () => {
      end.abort();
      observer.disconnect();
    };
  }, [page, html, previewId, isLong]);

  return (
    <div>
      <iframe
        ref={frame}
        title={title}
        sandbox="allow-same-origin"
        srcDoc={EMPTY_PAGE}
        onLoad={({ currentTarget }) => setPage(currentTarget.contentDocument ?? undefined)}
        style={{ display: 'block', width: '100%', height: isLong ? HEIGHT_OF_LONG_LETTERS : 0, border: 0 }}
      />
    </div>
  );
}
