import { useEffect, useEffectEvent } from 'react';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { lettersToMarkRead } from '../../../store/mail/letters/readLetters';
import { markShownRead } from '../../../store/mail/list/showLetter';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { MessageView } from './MessageView';
import { SignDetailsPanel } from './SignDetailsPanel';

/** Panel beside the list with the selected letter or its conversation. */
export function LetterPanel() {
  const dispatch = useAppDispatch();
  const letters = useAppSelector(({ messages }) => messages.messagesToView[0]);
  const selectedId = useAppSelector(({ messages }) => messages.selectedMessageId);
  // After the user has selected another row, the previous letters stay until the new ones are loaded. Until then, `openedId`
  // keeps the previous id, too.
  const openedId = useLastDefined(letters?.some(({ id }) => id === selectedId) ? selectedId : undefined);
  const showsDetails = useAppSelector(({ user }) => user.signDetailsRoute === MAIL_ROUTE);
  const marksRead = useAppSelector(
    (state) => selectChosenAccount(state)?.mailAccountCommonParams?.markAsRead,
  );
  const mark = useEffectEvent(() => letters && dispatch(markShownRead(letters, openedId)));
  // Changes if the conversation has got new letters, so that these are marked as read, too.
  const newest = lettersToMarkRead(letters ?? [], openedId).at(-1)?.id;
  useEffect(() => {
    if (marksRead) mark();
  }, [marksRead, newest]);

  if (showsDetails) return <SignDetailsPanel />;
  if (!letters?.length) return <EmptyTabPlaceholder tab="messagesInfo" />;
  return <MessageView letters={letters} openedId={openedId} />;
}
