/*
 * Builds what the user can do with one letter, for the menus and toolbars that show it. Handlers
 * dispatch thunks; moving, deleting and marking go through `finish`, which blocks further changes
 * meanwhile and may close the tab. Deleting for ever and choosing a folder first set `asked`, and
 * the returned `dialogs` do the rest, so a caller has to render them. This state belongs to one
 * letter, which is why callers set a `key` with the letter's id on the component that uses the
 * hook.
 */
import {
  CloudUpload,
  Download,
  FolderInput,
  Forward,
  HardDriveDownload,
  LockOpen,
  Mail,
  MailOpen,
  Printer,
  Reply,
  ReplyAll,
  ShieldCheck,
  Trash2,
} from 'lucide-react';
import { useState } from 'react';
import { FolderFlag } from '../../../constants/mailFlags';
import { letterVerdict } from '../../../shared/mail/letterVerdict';
import { groupFoldersForDisplay } from '../../../shared/mail/mailFolderGroups';
import { forwardMessages, replyToMessage } from '../../../store/mail/letters/answerLetter';
import { setLocalOnly } from '../../../store/mail/letters/setLocalOnly';
import { deleteLetters, moveLetters } from '../../../store/mail/letters/changeLetterPlace';
import {
  actOn,
  selectAreFoldersRead,
  selectIsGrouped,
  selectShowsSaved,
} from '../../../store/mail/letters/chosenLetters';
import { markRead } from '../../../store/mail/letters/markRead';
import { saveMessageAsEml } from '../../../store/mail/letters/saveMessageAsEml';
import { verifyOrDecryptMessage } from '../../../store/mail/letters/verifyOrDecryptMessage';
import { withConversations } from '../../../store/mail/letters/withConversations';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { notifySuccess } from '../../../store/user/notifySuccess';
import { userActions } from '../../../store/user/userSlice';
import type { MailMessage } from '../../../types/mailMessage';
import type { MenuAction } from '../../common/actions/ActionMenu';
import { printLetters } from '../../letter/printLetters';
import { useTabRoute } from '../../shell/tabPlace';
import { DeleteLettersDialog } from '../DeleteLettersDialog';
import { focusLetterList } from '../focusLetterList';
import { MoveToFolderPanel } from '../folders/MoveToFolderPanel';
import { allRecipients } from './people';

/**
 * Returns the actions for a letter; those that do not apply to it are false. Even in a conversation, they affect only this
 * letter. Only `keep` in the letter's own tab moves the whole conversation, to this device or back to the server.
 */
export function useLetterActions(letter: MailMessage, shown?: readonly MailMessage[]) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const folders = useAppSelector(({ messages }) => messages.folders[letter.profileId]);
  // Without folders no trash is found, and `isForEver` would be true for a letter that could still
  // go to the trash. `remove` is therefore disabled until this is true.
  const areFoldersRead = useAppSelector((state) => selectAreFoldersRead(state, letter));
  const isGrouped = useAppSelector(selectIsGrouped);
  const areSaved = useAppSelector(selectShowsSaved);
  // The dialog that is open, or undefined if there is none.
  const [asked, setAsked] = useState<'deletion' | 'folder'>();
  const [isBusy, setIsBusy] = useState(false);

  // The presence of `shown` counts, not its length: an empty list still means the letter's own
  // tab.
  const isInOwnTab = shown !== undefined;
  const { isViewed, isSigned, isDecrypted, decryptStatus, profileId } = letter;
  // A letter of this device that is still unfiled. `keep` is then disabled and, because
  // `localMessage` below becomes falsy, has the text for a letter on the server.
  const isOnItsWay = letter.localMessage && Boolean(letter.isUnfiled);
  const localMessage = letter.localMessage && !isOnItsWay;
  const folder = folders?.find(({ id }) => id === letter.Folder_ID);
  const trash = groupFoldersForDisplay(folders).trash[0];
  // Whether the letter is deleted for ever instead of moved to the trash. If the account has a trash folder, this must match
  // `isForEver` in `MessageListToolbar`, which acts on the same letter.
  const isForEver = !trash || Boolean(folder?.parsedFlags.Trash) || (areSaved && !isInOwnTab);

  /** Runs an action. If it succeeds, closes the letter's own tab, even if the letter was only marked as read or unread. */
  async function finish(work: AppThunk<Promise<boolean>>): Promise<void> {
    // Disables moving, marking and deleting while the work runs, so that a second click does not
    // start it again.
    setIsBusy(true);
    const isDone = await dispatch(work);
    setIsBusy(false);
    // A result of `false` leaves the tab open, so that the user still has the letter.
    if (isDone && isInOwnTab) dispatch(userActions.closeTab(route));
  }
  const move = (targetAccountId: number, targetFolderId: number): void =>
    void finish(moveLetters(route, [letter], { targetAccountId, targetFolderId }));

  // `satisfies` checks each entry but keeps its exact type. So `print` and `remove` are known
  // never to be false and can be passed to `beginsGroup`, which does not accept false.
  const actions = {
    reply: {
      text: 'Ответить',
      icon: <Reply size={18} />,
      action: () => void dispatch(replyToMessage(route, letter, true)),
    },
    forward: {
      text: 'Переслать',
      icon: <Forward size={18} />,
      action: () => void dispatch(forwardMessages(route, [letter])),
    },
    replyToAll: allRecipients(letter).length > 1 && {
      text: 'Ответить всем',
      icon: <ReplyAll size={18} />,
      // Differs from `reply` only in the last argument. It is offered from two recipients on,
      // counted over `To`, `Cc` and `Bcc` together.
      action: () => void dispatch(replyToMessage(route, letter, false)),
    },
    print: {
      text: 'Распечатать',
      icon: <Printer size={18} />,
      action: () => void dispatch(printLetters(route, [letter])),
    },
    save: {
      text: 'Скачать письмо',
      icon: <Download size={18} />,
      action: () => void dispatch(saveMessageAsEml(route, letter)),
    },
    check: isSigned && {
      text: 'Проверить подпись',
      icon: <ShieldCheck size={18} />,
      // The verdict is taken from the returned letter, as `letter` in this closure is still the
      // one from before the check.
      action: async () => {
        const checked = await dispatch(verifyOrDecryptMessage(route, letter, { isAsked: true }));
        // Problems are shown in the letter itself, so only success needs a notice.
        if (letterVerdict(checked).status !== 'good') return;
        dispatch(notifySuccess(route, { title: 'Подпись действительна', operation: 'Проверка подписи' }));
      },
    },
    open: isDecrypted &&
      !decryptStatus && {
        text: 'Расшифровать',
        icon: <LockOpen size={18} />,
        action: () => void dispatch(verifyOrDecryptMessage(route, letter, { isAsked: true })),
      },
    keep: !folder?.local && {
      text: localMessage ? 'Вернуть на сервер' : 'Переместить на устройство',
      icon: localMessage ? <CloudUpload size={18} /> : <HardDriveDownload size={18} />,
      disabled: isBusy || isOnItsWay,
      // In its own tab, with conversations grouped, the last shown letter stands for the
      // conversation: of three letters, the third is passed with a `chainLength` of 3, and
      // `withConversations` provides the letters to act on. Otherwise the list holds this letter
      // alone. `!localMessage` is the wanted state, so a letter of this device goes back to the
      // server. The work does not go through `finish`, so the tab is not closed here.
      action: async () => {
        setIsBusy(true);
        const taken =
          isGrouped && shown?.length
            ? withConversations([{ ...shown.at(-1)!, chainLength: shown.length }])
            : Promise.resolve({ letters: [letter], changed: 0 });
        await dispatch(actOn(route, taken, (letters) => setLocalOnly(route, letters, !localMessage)));
        setIsBusy(false);
      },
    },
    read: {
      text: isViewed ? 'Не прочитано' : 'Прочитано',
      icon: isViewed ? <Mail size={18} /> : <MailOpen size={18} />,
      disabled: isBusy,
      // The lists are marked stale only after the request has ended, so that they are not loaded
      // with the old state.
      action: async () => {
        await finish(markRead(route, [letter], !isViewed));
        // The row of a conversation depends on its other letters too, so it is loaded again.
        dispatch(messagesActions.markListsStale(undefined));
      },
    },
    toFolder: folder?.flags !== FolderFlag.FolderFlagDrafts && {
      text: 'В папку',
      icon: <FolderInput size={18} />,
      disabled: isBusy,
      // Nothing is moved yet; the panel in `dialogs` calls `move` once a folder is chosen.
      action: () => setAsked('folder'),
    },
    remove: {
      text: isForEver ? 'Удалить навсегда' : isInOwnTab ? 'Удалить' : 'Удалить письмо',
      icon: <Trash2 size={18} />,
      disabled: isBusy || !areFoldersRead,
      // Deletion for ever asks first, while a move to the trash starts at once. `isForEver` is
      // true whenever there is no trash, so `trash.id` exists below the return. The focus goes to
      // the list without waiting for the move.
      action: () => {
        if (isForEver) {
          setAsked('deletion');
          return;
        }
        move(profileId, trash.id);
        focusLetterList();
      },
    },
  } satisfies Record<string, MenuAction | false>;

  // The folder panel is mounted only while it is asked for, so it starts afresh each time, whereas
  // the deletion dialog stays mounted and is switched by `isOpen`. Folders of other accounts are
  // open only to a letter of this device.
  const dialogs = (
    <>
      <DeleteLettersDialog
        count={1}
        isOpen={asked === 'deletion'}
        lacksTrash={!trash}
        close={() => setAsked(undefined)}
        confirm={() => void finish(deleteLetters(route, [letter]))}
      />
      {asked === 'folder' && (
        <MoveToFolderPanel
          isOpen
          isOneAccount={!letter.localMessage}
          from={{ targetAccountId: profileId, targetFolderId: letter.Folder_ID }}
          close={() => setAsked(undefined)}
          choose={({ targetAccountId, targetFolderId }) => move(targetAccountId, targetFolderId)}
        />
      )}
    </>
  );
  return { actions, dialogs };
}

/**
 * Drops the actions that do not apply and keeps the order of the arguments, so each caller decides
 * on its own order.
 */
export const applicableActions = (...actions: readonly (MenuAction | false)[]): readonly MenuAction[] =>
  actions.filter((action) => action !== false);

/**
 * Returns a copy, so the same action can appear elsewhere without beginning a group there.
 */
export const beginsGroup = (action: MenuAction): MenuAction => ({ ...action, beginsGroup: true });
