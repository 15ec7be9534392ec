/*
 * Shows a letter or its conversation in a tab of its own, with a toolbar above and, if asked for,
 * the details of the signature at the side. The tab's key finds the letters in the store and,
 * unless the letter has moved, is also the id of the opened one. Toolbar and view get the same
 * opened letter, so the actions affect the one that the user sees opened.
 */
import { styled } from '@mui/material/styles';
import { useAppSelector } from '../../../store/state';
import { SideBySide, Stacked } from '../../common/layout';
import { SidePanel } from '../../common/panels/SidePanel';
import { Toolbar } from '../../common/actions/Toolbar';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import type { MailMessage } from '../../../types/mailMessage';
import { MessageView } from './MessageView';
import { SignDetailsPanel } from './SignDetailsPanel';
import { beginsGroup, applicableActions, useLetterActions } from './useLetterActions';

/** The letter is aligned with the texts of other screens. */
const Paper = styled(Stacked)(({ theme: { look, palette } }) => ({
  backgroundColor: palette.background.paper,
  '&& > *': { paddingLeft: look.size.textStart },
}));

/** Shows a letter in its own tab. */
export function MessageViewScreen() {
  const key = useTabKey();
  const route = useTabRoute();
  const letters = useAppSelector(({ messages }) => messages.messagesToView[key]);
  // An entry in `movedLetters` wins over the key, so that the tab still finds its letter under
  // another id.
  const openedId = useAppSelector(({ messages }) => messages.movedLetters[key] ?? Number(key));
  const showsDetails = useAppSelector(({ user }) => user.signDetailsRoute === route);
  // If no letter has that id, the last one is taken: with letters 5, 7 and 9 and an `openedId` of
  // 6, the toolbar acts on 9.
  const opened = letters?.find(({ id }) => id === openedId) ?? letters?.at(-1);
  if (!letters || !opened) return null;
  return (
    <SideBySide>
      <Stacked>
        <MessageToolbar key={opened.id} letter={opened} shown={letters} />
        <Paper>
          <MessageView letters={letters} openedId={opened.id} hasToolbar />
        </Paper>
      </Stacked>
      {showsDetails && (
        <SidePanel label="Проверка подписи письма">
          <SignDetailsPanel />
        </SidePanel>
      )}
    </SideBySide>
  );
}

interface MessageToolbarProps {
  readonly letter: MailMessage;
  readonly shown: readonly MailMessage[];
}

function MessageToolbar({ letter, shown }: MessageToolbarProps) {
  // Passing `shown` tells the hook that the letter has its own tab, which `finish` may then close.
  const { actions, dialogs } = useLetterActions(letter, shown);
  const { reply, forward, replyToAll, remove, read, toFolder, keep, print, save, check, open } = actions;
  return (
    <Toolbar
      actions={applicableActions(reply, forward, replyToAll, remove, read, toFolder, keep)}
      more={applicableActions(beginsGroup(print), save, check, open)}
    >
      {dialogs}
    </Toolbar>
  );
}
