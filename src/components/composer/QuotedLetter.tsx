import { useEffect, useEffectEvent } from 'react';
import { followMailLink } from '../../store/mail/drafts/beginLetter';
import { messagesActions } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { tellFailure } from '../../store/user/tellFailure';
import { LetterFrame } from '../letter/LetterFrame';
import { seenQuote } from '../letter/seenQuote';
import { useTabRoute } from '../shell/tabPlace';

/** The letter that an answer quotes, exactly as it will be sent. */
export function QuotedLetter({ index }: { readonly index: string }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { resendContent = '', isQuoteSeen } = useAppSelector(
    ({ messages }) => messages.messageDrafts[index]!,
  );

  const prepare = useEffectEvent(async () => {
    let html = '';
    try {
      html = await seenQuote(resendContent);
    } catch (error) {
      dispatch(tellFailure(route, error));
    }
    dispatch(messagesActions.saveSeenQuote({ index, html }));
  });
  useEffect(() => {
    if (!isQuoteSeen) void prepare();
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
