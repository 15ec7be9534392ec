import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { cleanLetter } from './cleanLetter';
import { fitFrame, fitWidth } from './fitFrame';
import { EMPTY_PAGE, fillPage } from './letterPage';
import { type LetterActions, watchLetter } from './watchLetter';

/** The browser needs seconds to measure more markup than this. */
const LONG_LETTER = 1_000_000;

const isLongLetter = (html: string): boolean =>
  html.length > LONG_LETTER && html.replace(/data:image\/[\w+;,/=]+/gi, '').length > LONG_LETTER;

const HEIGHT_OF_LONG_LETTERS = '75vh';

interface LetterFrameProps extends LetterActions {
  /** From anywhere: it is cleaned here. */
  readonly html: string;
  /** The stored letter whose pictures it shows. */
  readonly previewId?: number;
  /** The accessible name. */
  readonly title: string;
}

/**
 * Shows HTML from outside. Nothing in it runs or is fetched, and it can neither cover nor change what stands around it.
 */
export function LetterFrame({ html, previewId, title, onMailto }: LetterFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  /** A new one whenever the frame was moved in the window: browsers load it anew then. */
  const [page, setPage] = useState<Document>();
  /** Outlives a change of tabs, so that the letter is not put in again. */
  const filled = useRef<{ page: Document; html: string; previewId?: number }>(undefined);
  const isLong = useMemo(() => isLongLetter(html), [html]);
  /** How far a long letter is scrolled: while another tab is shown, it has no size. */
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
    // Asked of others, too, it would lay them out before they have their size.
    if (isLong) page.documentElement.scrollTo(0, top.current);
    const end = new AbortController();
    const { signal } = end;
    const noteScroll = (): void => {
      if (element.clientWidth > 0) top.current = page.documentElement.scrollTop;
    };
    page.addEventListener('scroll', noteScroll, { signal });
    watchLetter(element, page, { onMailto: (link) => writeTo(link) }, signal);

    // Pictures come later, fonts too, and the user changes the width.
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
