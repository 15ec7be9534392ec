import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import type { MailMessage } from '../../../types/mailMessage';
import { PanelBody } from '../../common/layout';
import { PanelHead } from '../../common/panels/PanelHead';
import { ConversationView } from './ConversationView';
import { LetterBody } from './LetterBody';
import { LetterHead } from './LetterHead';
import { MessageActions } from './MessageActions';

interface MessageViewProps {
  /** One letter, or all letters of a conversation, oldest first. */
  readonly letters: readonly MailMessage[];
  /** Id of the letter that the user has opened; the newest if undefined. */
  readonly openedId?: number;
  /** Whether a toolbar above the letter shows its actions. Otherwise they are beside the subject. */
  readonly hasToolbar?: boolean;
}

export function MessageView({ letters, openedId, hasToolbar }: MessageViewProps) {
  const [letter] = letters;
  if (!letter) return null;
  if (letters.length > 1) return <ConversationView key={letter.threadId} {...{ letters, openedId }} />;
  return (
    <>
      <PanelHead title={showDirectionMarks(letter.Subject || 'Без темы')}>
        {!hasToolbar && <MessageActions key={letter.id} letter={letter} />}
      </PanelHead>
      <PanelBody key={letter.id}>
        <LetterHead letter={letter} />
        <LetterBody letter={letter} />
      </PanelBody>
    </>
  );
}
