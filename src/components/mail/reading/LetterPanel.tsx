import { useEffect, useEffectEvent } from 'react';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { readWith } from '../../../store/mail/letters/readLetters';
import { markShownRead } from '../../../store/mail/list/showLetter';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { useLast } from '../../common/dialogs/useLast';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { MessageView } from './MessageView';
import { SignDetailsPanel } from './SignDetailsPanel';

/** The letter that is selected in the list, or its conversation. */
export function LetterPanel() {
  const dispatch = useAppDispatch();
  const letters = useAppSelector(({ messages }) => messages.messagesToView[0]);
  const selectedId = useAppSelector(({ messages }) => messages.selectedMessageId);
  // Another row is selected a moment before its letters are there: until then these stand as they were opened.
  const openedId = useLast(letters?.some(({ id }) => id === selectedId) ? selectedId : undefined);
  const showsDetails = useAppSelector(({ user }) => user.signDetailsRoute === MAIL_ROUTE);
  const marksRead = useAppSelector(
    (state) => selectChosenAccount(state)?.mailAccountCommonParams?.markAsRead,
  );
  const mark = useEffectEvent(() => letters && dispatch(markShownRead(letters, openedId)));
  // A conversation that is opened again may have become longer.
  const newest = readWith(letters ?? [], openedId).at(-1)?.id;
  useEffect(() => {
    if (marksRead) mark();
  }, [marksRead, newest]);

  if (showsDetails) return <SignDetailsPanel />;
  if (!letters?.length) return <EmptyTabPlaceholder tab="messagesInfo" />;
  return <MessageView letters={letters} openedId={openedId} />;
}
