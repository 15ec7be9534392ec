/*
 * Draws a letter's actions: the answers that apply as icon buttons, and a menu that repeats them
 * and adds the rest. The hook supplies the actions together with their dialogs, which have to be
 * rendered here, or asking for deletion or a folder would show nothing.
 */
import type { MailMessage } from '../../../types/mailMessage';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { MoreActionsMenu } from '../../common/actions/MoreActionsMenu';
import { beginsGroup, applicableActions, useLetterActions } from './useLetterActions';

export function MessageActions({ letter }: { readonly letter: MailMessage }) {
  const { actions, dialogs } = useLetterActions(letter);
  const { reply, forward, replyToAll, print, save, check, open, keep, remove } = actions;
  return (
    <>
      {applicableActions(reply, forward, replyToAll).map(({ text, icon, action }) => (
        <AppIconButton key={text} title={text} icon={icon} clickAction={action} />
      ))}
      <MoreActionsMenu
        list={[
          ...applicableActions(reply, replyToAll, forward),
          ...applicableActions(beginsGroup(print), save, check, open, keep),
          beginsGroup(remove),
        ]}
      />
      {dialogs}
    </>
  );
}
