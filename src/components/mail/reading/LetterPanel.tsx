import { useEffect, useEffectEvent } from 'react';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { markRead } from '../../../store/mail/letters/markRead';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { MessageView } from './MessageView';
import { SignDetailsPanel } from './SignDetailsPanel';

/** The letter that is selected in the list, or its conversation. */
export function LetterPanel() {
  const dispatch = useAppDispatch();
  const letters = useAppSelector(({ messages }) => messages.messagesToView[0]);
  const showsDetails = useAppSelector(({ user }) => user.signDetailsRoute === MAIL_ROUTE);
  const marksRead = useAppSelector(
    (state) => selectChosenAccount(state)?.mailAccountCommonParams?.markAsRead,
  );
  const unread = letters?.filter(({ isViewed }) => !isViewed) ?? [];
  const mark = useEffectEvent(() => void dispatch(markRead(MAIL_ROUTE, unread, true)));
  // A conversation that is opened again may have become longer.
  const newest = letters?.at(-1)?.id;
  useEffect(() => {
    if (marksRead && newest) mark();
  }, [marksRead, newest]);

  if (showsDetails) return <SignDetailsPanel />;
  return letters?.length ? <MessageView letters={letters} /> : <EmptyTabPlaceholder tab="messagesInfo" />;
}
