import { Forward, Reply, ReplyAll } from 'lucide-react';
import { useState } from 'react';
import { groupFoldersForDisplay } from '../../../shared/mailFolderGroups';
import { forwardMessages, replyToMessage } from '../../../store/mail/letters/answerLetter';
import { changeKeeping } from '../../../store/mail/letters/changeKeeping';
import { deleteLetters, moveLetters } from '../../../store/mail/letters/changeLetterPlace';
import { checkLetter } from '../../../store/mail/letters/checkLetter';
import { saveLetterAsFile } from '../../../store/mail/letters/saveLetterAsFile';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailMessage } from '../../../types/mailMessage';
import type { MenuAction } from '../../common/ActionMenu';
import { printLetters } from '../../letter/printLetters';
import { useTabRoute } from '../../shell/tabPlace';
import { DeleteLettersDialog } from '../DeleteLettersDialog';
import { allRecipients } from './people';

/** What can be done with an opened letter; `dialog` has to be drawn beside the actions. */
export function useLetterActions(letter: MailMessage) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const folders = useAppSelector(({ messages }) => messages.folders[letter.profileId]);
  const [isDeleting, setIsDeleting] = useState(false);

  const folder = folders?.find(({ id }) => id === letter.Folder_ID);
  const trash = groupFoldersForDisplay(folders).trash[0];
  const isForEver = letter.localMessage || !trash || Boolean(folder?.parsedFlags.Trash);

  const answers: readonly MenuAction[] = [
    {
      text: 'Ответить',
      icon: <Reply size={18} />,
      action: () => void dispatch(replyToMessage(route, letter, true)),
    },
    {
      text: 'Переслать',
      icon: <Forward size={18} />,
      action: () => void dispatch(forwardMessages(route, [letter])),
    },
    ...(allRecipients(letter).length > 1
      ? [
          {
            text: 'Ответить всем',
            icon: <ReplyAll size={18} />,
            action: () => void dispatch(replyToMessage(route, letter, false)),
          },
        ]
      : []),
  ];

  const remove: MenuAction = {
    text: isForEver ? 'Удалить навсегда' : 'Удалить письмо',
    beginsGroup: true,
    action: () => {
      if (isForEver) setIsDeleting(true);
      else
        void dispatch(
          moveLetters(route, [letter], { targetAccountId: letter.profileId, targetFolderId: trash.id }),
        );
    },
  };

  const others: readonly MenuAction[] = [
    {
      text: 'Распечатать',
      beginsGroup: true,
      action: () => void dispatch(printLetters(route, [letter])),
    },
    { text: 'Скачать письмо', action: () => void dispatch(saveLetterAsFile(route, letter)) },
    ...(letter.isSigned
      ? [{ text: 'Проверить подпись', action: () => void dispatch(checkLetter(route, letter)) }]
      : []),
    ...(letter.isDecrypted && !letter.decryptStatus
      ? [{ text: 'Расшифровать', action: () => void dispatch(checkLetter(route, letter)) }]
      : []),
    ...(folder?.local
      ? []
      : [
          {
            text: letter.localMessage ? 'Вернуть на сервер' : 'Переместить на устройство',
            action: () => void dispatch(changeKeeping(route, [letter], { isKeptHere: !letter.localMessage })),
          },
        ]),
    remove,
  ];

  const dialog = (
    <DeleteLettersDialog
      count={1}
      isOpen={isDeleting}
      lacksTrash={!trash}
      close={() => setIsDeleting(false)}
      confirm={() => void dispatch(deleteLetters(route, [letter]))}
    />
  );
  return { answers, others, dialog };
}
