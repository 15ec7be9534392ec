import type { MailMessage } from '../../../types/mailMessage';
import { AppIconButton } from '../../common/AppIconButton';
import { MoreActionsMenu } from '../../common/MoreActionsMenu';
import { useLetterActions } from './useLetterActions';

/** The buttons of an opened letter. */
export function MessageActions({ letter }: { readonly letter: MailMessage }) {
  const { answers, others, dialog } = useLetterActions(letter);
  return (
    <>
      {answers.map(({ text, icon, action }) => (
        <AppIconButton key={text} title={text} icon={icon} clickAction={action} />
      ))}
      <MoreActionsMenu list={[...answers, ...others]} />
      {dialog}
    </>
  );
}
