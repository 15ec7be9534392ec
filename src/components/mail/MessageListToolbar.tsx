/*
 * Offers the mail actions for the letters in `targets`: opening, deleting, marking as read, moving
 * to a folder, and storing on the device or back on the server. Selectors supply the targets and
 * the state of folder and account; from these the component derives flags that decide which
 * buttons exist, what they say and when they are disabled. Deletion takes one of three paths: a
 * confirmation dialog here, a direct move to the trash, or a consent dialog switched on through
 * the store. The button for moving to a folder merely sets a store flag, which `MoveLettersPanel`
 * reads to open itself.
 */
import {
  ExternalLink,
  FolderInput,
  HardDriveDownload,
  MailOpen,
  Mail,
  PanelRight,
  Trash2,
  CloudUpload,
} from 'lucide-react';
import { useState } from 'react';
import { FolderFlag, FolderSubtype } from '../../constants/mailFlags';
import { selectChosenAccount } from '../../store/mail/accounts/mailAccountsSlice';
import {
  deleteChosen,
  setChosenLocalOnly,
  markChosenRead,
  readRows,
  selectAreFoldersRead,
  selectHasServer,
  selectShowsSaved,
  selectTargets,
  selectTrashIds,
  selectOnlyDeletableForever,
  throwAwayChosen,
} from '../../store/mail/letters/chosenLetters';
import { openMessage } from '../../store/mail/letters/openMessage';
import { tickAll } from '../../store/mail/list/tickAll';
import { messagesActions, selectShownList } from '../../store/mail/messagesSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import type { MenuAction } from '../common/actions/ActionMenu';
import { AppIconButton } from '../common/actions/AppIconButton';
import { Toolbar } from '../common/actions/Toolbar';
import { DeleteLettersDialog } from './DeleteLettersDialog';
import { focusLetterList } from './focusLetterList';
import { useRowsWhenOpened } from './useRowsWhenOpened';

/** Buttons for the ticked letters, or else for the selected one. */
export function MessageListToolbar() {
  const dispatch = useAppDispatch();
  const account = useAppSelector(selectChosenAccount);
  const list = useAppSelector(selectShownList);
  const targets = useAppSelector(selectTargets);
  const folderId = useAppSelector(({ messages }) => messages.selectedFolderId);
  const subtype = useAppSelector(({ messages }) => messages.selectedFolderSubtype);
  const checkedCount = useAppSelector(({ messages }) => messages.checkedMessagesIds.length);
  // Without a chosen account the lookup uses key 0 and may find nothing, so `folders` has to be
  // treated as possibly undefined below.
  const folders = useAppSelector(({ messages }) => messages.folders[account?.id ?? 0]);
  const selectedId = useAppSelector(({ messages }) => messages.selectedMessageId);
  const isLongAction = useAppSelector(({ messages }) => messages.longAction !== undefined);
  const areSaved = useAppSelector(selectShowsSaved);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const [isChangingPlace, setIsChangingPlace] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  // The dialog shows the count from `doomed.rows`, and confirming passes `doomed.taken` to
  // `deleteChosen`, so neither reads the live `targets` directly.
  const doomed = useRowsWhenOpened(targets, isDeleting);
  const trashIds = useAppSelector(selectTrashIds);
  const withoutTrash = useAppSelector(selectOnlyDeletableForever);
  const hasServer = useAppSelector(selectHasServer);
  // The selector yields one boolean for all targets, so the toolbar renders again for it only when
  // the answer flips. With no targets it is true, which is why the delete button also checks
  // `hasNone`.
  const areFoldersRead = useAppSelector((state) => targets.every((one) => selectAreFoldersRead(state, one)));

  const folder = folders?.find(({ id }) => id === folderId);
  // A real folder has a nonzero id. The subtype counts only while the id is 0, so a subtype left
  // in the store cannot make a real folder look virtual.
  const isVirtual = (one: FolderSubtype): boolean => !folderId && subtype === one;
  const isDrafts = folder?.flags === FolderFlag.FolderFlagDrafts;
  const hasNone = targets.length === 0;
  // Whether letters are deleted for ever instead of moved to the trash. Search results can come from several folders, so the
  // folder of each letter counts.
  const isForEver =
    areSaved ||
    (hasNone ? trashIds.has(folderId) : targets.every(({ Folder_ID }) => trashIds.has(Folder_ID)));
  // Blocks deleting, moving to a folder and changing the place while one of these may still be
  // running. Opening letters and marking them as read stay possible.
  const isBusy = isLongAction || isChangingPlace;
  const isAllRead = targets.every(({ isViewed }) => isViewed);
  // Letters that can be moved to this device or back to the server. Those still being uploaded (`isUnfiled`) are left out.
  const withServer = targets.filter(
    (letter) => hasServer(letter) && !(letter.localMessage && letter.isUnfiled),
  );
  // The length check is needed because `every` is true for an empty list. If two of three letters
  // are local, this is false, and the button moves all three to the device; only when all are
  // local does it offer the way back to the server.
  const isAllLocal = withServer.length > 0 && withServer.every(({ localMessage }) => localMessage);

  // Either asks in the dialog of this toolbar, or moves what it can to the trash at once and
  // leaves the rest to the consent dialog.
  function remove(): void {
    if (isForEver) {
      setIsDeleting(true);
      return;
    }
    // The set compares objects by identity, so `selectOnlyDeletableForever` must return the same
    // letter objects as `selectTargets`. With five targets of which two are in the set, three go
    // to the trash now and the consent dialog is opened for the other two.
    const left = new Set(withoutTrash);
    const thrown = targets.filter((letter) => !left.has(letter));
    if (thrown.length > 0) void dispatch(throwAwayChosen(dispatch(readRows(thrown))));
    // The focus returns to the list only if no question follows; otherwise it would be pulled away
    // from the dialog that is about to open.
    if (left.size > 0) dispatch(messagesActions.setShowDeletionConsentDialog(true));
    else focusLetterList();
  }

  async function changePlace(): Promise<void> {
    setIsChangingPlace(true);
    // `readRows` is dispatched first and its result is handed on. The second argument is the
    // wanted state: true stores the letters only on the device, false returns them to the server.
    // `isBusy` stays true until the promise settles.
    await dispatch(setChosenLocalOnly(dispatch(readRows(withServer)), !isAllLocal));
    setIsChangingPlace(false);
  }

  /** The letter that "Открыть" opens. If several are ticked, it is the selected one among them, but never a draft. */
  const toOpen =
    targets.length === 1 ? targets[0] : isDrafts ? undefined : targets.find(({ id }) => id === selectedId);

  const actions: readonly MenuAction[] = [
    {
      text: 'Открыть',
      icon: <ExternalLink size={18} />,
      disabled: !toOpen,
      // The assertion holds because the button is disabled while `toOpen` is undefined.
      action: () => void dispatch(openMessage(toOpen!)),
    },
    {
      text: isForEver ? 'Удалить навсегда' : 'Удалить',
      icon: <Trash2 size={18} />,
      disabled: hasNone || isBusy || !areFoldersRead,
      action: remove,
    },
    {
      text: isAllRead && !hasNone ? 'Не\u00a0прочитано' : 'Прочитано',
      icon: isAllRead && !hasNone ? <Mail size={18} /> : <MailOpen size={18} />,
      disabled: hasNone,
      // One unread letter among many makes `isAllRead` false, so all become read. Only if all are
      // read already does the button mark them as unread.
      action: () => void dispatch(markChosenRead(targets, !isAllRead)),
    },
    ...(account && !isDrafts && !isVirtual(FolderSubtype.allMail) && !isVirtual(FolderSubtype.reports)
      ? [
          {
            text: 'В папку',
            icon: <FolderInput size={18} />,
            disabled: hasNone || isBusy,
            action: () => void dispatch(messagesActions.setShowFoldersPanel(true)),
          },
        ]
      : []),
    ...(!areSaved && !isVirtual(FolderSubtype.reports) && !folder?.local
      ? [
          {
            text: isAllLocal ? 'Вернуть на сервер' : 'Переместить на устройство',
            icon: isAllLocal ? <CloudUpload size={18} /> : <HardDriveDownload size={18} />,
            disabled: withServer.length === 0 || isBusy,
            action: () => void changePlace(),
          },
        ]
      : []),
  ];

  return (
    <Toolbar
      ticks={{
        count: checkedCount,
        of: list?.count ?? 0,
        // Ticking dispatches `tickAll`, while unticking simply stores an empty list of ids.
        onChange: (isTicked) => void dispatch(isTicked ? tickAll() : messagesActions.setCheckedMessages([])),
      }}
      actions={actions}
    >
      <AppIconButton
        title={isPanelShown ? 'Скрыть область просмотра' : 'Показать область просмотра'}
        icon={<PanelRight />}
        isOn={isPanelShown}
        clickAction={() => dispatch(userActions.setShowRightPanel(!isPanelShown))}
      />
      <DeleteLettersDialog
        count={doomed.rows.length}
        areThreads={doomed.areThreads}
        isOpen={isDeleting}
        close={() => setIsDeleting(false)}
        confirm={() => void dispatch(deleteChosen(doomed.taken.current!))}
      />
    </Toolbar>
  );
}
