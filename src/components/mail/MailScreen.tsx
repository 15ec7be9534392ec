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

/**
 * Maximum width of the panel, as a share of the window. The folders take a part, too, so list and panel are then about equally
 * wide.
 */
const HALF = 0.41;

/** In pixels: about 90 characters a line. */
const READING_WIDTH = 700;

/** Shows the folders, the list of letters, and the selected letter beside it. */
export function MailScreen() {
  const dispatch = useAppDispatch();
  const hasMail = useAppSelector(selectHasMail);
  const needsRefresh = useAppSelector(({ messages }) => messages.needToRefreshFolders);
  const isPanelShown = useAppSelector(selectIsLetterBesideList);
  const chosenWidth = useAppSelector(({ user }) => user.widthRightPanel);
  // On large screens, the panel has the best width for reading, unless the user has changed its width.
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
