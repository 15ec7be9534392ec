import useMediaQuery from '@mui/material/useMediaQuery';
import { useEffect } from 'react';
import { refreshFolders } from '../../store/mail/folders/refreshFolders';
import { selectIsLetterBesideList } from '../../store/mail/letters/signDetails';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { initialUserState } from '../../store/user/userState';
import { SideBySide, Stacked } from '../common/layout';
import { SectionDrawer } from '../common/panels/SectionDrawer';
import { SidePanel } from '../common/panels/SidePanel';
import { MailFoldersDrawer } from './folders/MailFoldersDrawer';
import { selectHasMail } from './hasMail';
import { MessageList } from './list/MessageList';
import { MessageListToolbar } from './MessageListToolbar';
import { LetterPanel } from './reading/LetterPanel';
import { SyncProgressBanner } from './SyncProgressBanner';

/** About half of what the panel shares with the list, as a part of the window. */
const HALF = 0.41;

/** About 90 letters a line. */
const READING_WIDTH = 700;

/** Folders, the letters of one, and the letter that is read. */
export function MailScreen() {
  const dispatch = useAppDispatch();
  const hasMail = useAppSelector(selectHasMail);
  const needsRefresh = useAppSelector(({ messages }) => messages.needToRefreshFolders);
  const isPanelShown = useAppSelector(selectIsLetterBesideList);
  const chosenWidth = useAppSelector(({ user }) => user.widthRightPanel);
  // Until the user wants another width, letters on large screens have the one in which they read best.
  const isRoomy = useMediaQuery('(min-width: 1700px)') && chosenWidth === initialUserState.widthRightPanel;

  useEffect(() => {
    if (needsRefresh) void dispatch(refreshFolders());
  }, [dispatch, needsRefresh]);

  return (
    <Stacked>
      <SideBySide>
        {hasMail && (
          <SectionDrawer>
            <MailFoldersDrawer />
          </SectionDrawer>
        )}
        <Stacked>
          {hasMail && <MessageListToolbar />}
          <MessageList />
        </Stacked>
        {hasMail && isPanelShown && (
          <SidePanel
            label="Письмо"
            width={isRoomy ? READING_WIDTH : chosenWidth}
            most={HALF}
            onWidth={(changed) => dispatch(userActions.changeWidthRightPanel(changed))}
          >
            <LetterPanel />
          </SidePanel>
        )}
      </SideBySide>
      <SyncProgressBanner />
    </Stacked>
  );
}
