/*
 * Passes the quoted HTML through `parseVisibleHtml`, stores the result in the draft, and shows the
 * quote only once `isQuoteSeen` is set. `MessageComposer` keeps the send button disabled on the
 * same flag.
 */
import { useEffect, useEffectEvent } from 'react';
import { followMailLink } from '../../store/mail/drafts/beginLetter';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { LetterFrame } from '../letter/LetterFrame';
import { useTabRoute } from '../shell/tabPlace';
import { parseVisibleHtml } from '../visibleHtml/parseVisibleHtml';

/** Shows the letters that the draft quotes, exactly as they will be sent. */
export function QuotedLetter({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // The draft must exist: `MessageComposer` renders this only after checking it.
  const { resendContent = '', isQuoteSeen } = useAppSelector(
    ({ messages }) => messages.messageDrafts[index]!,
  );

  // An effect event, so that it reads the latest content without making the effect depend on it.
  const clean = useEffectEvent(() => {
    const html = parseVisibleHtml(resendContent, () => true).innerHTML;
    dispatch(messagesActions.saveSeenQuote({ index, html }));
  });
  useEffect(() => {
    if (!isQuoteSeen) clean();
  }, [isQuoteSeen]);

  if (!isQuoteSeen || !resendContent) return null;
  return (
    <div className="quoted">
      <LetterFrame
        title="Исходное письмо"
        html={resendContent}
        onMailto={(link) => dispatch(followMailLink(route, link))}
      />
    </div>
  );
}
