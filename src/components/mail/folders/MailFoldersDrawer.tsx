/*
 * Lists the virtual and real folders of the chosen account, together with the button for a new
 * letter and the question before a folder is emptied. The store supplies folders and counters;
 * real folders are grouped, freed of duplicates and nested before each becomes an `Entry`.
 * Clicking an entry chooses the folder in the store, and clicking its count asks for the unread
 * letters. The brush icon only remembers the folder in local state, which opens the dialog, and
 * `emptyFolder` is dispatched after the user confirms.
 */
import { BrushCleaning, HardDrive, Inbox, MailCheck, SquarePen } from 'lucide-react';
import { useState } from 'react';
import { FolderSubtype } from '../../../constants/mailFlags';
import { groupFoldersForDisplay } from '../../../shared/mail/mailFolderGroups';
import { selectAreReportsApart, selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { openNewLetter } from '../../../store/mail/drafts/openNewLetter';
import { emptyFolder } from '../../../store/mail/letters/changeLetterPlace';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { type FolderCounters, MAIL_ROUTE, type MailFolderEntry } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { SideBarListItem } from '../../common/panels/SideBarListItem';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { folderIcon } from './folderIcon';
import { nestFolders } from './nestFolders';

/**
 * Used as keys of `virtualFolders` and as the subtype of the entries whose id is 0.
 */
const { allMail, localMail, reports } = FolderSubtype;
const TOOLTIP_DELAY_MS = 100;

interface EntryProps {
  readonly title: string;
  readonly icon: React.ReactNode;
  /** 0 for a virtual folder, which `subtype` identifies. */
  readonly id: number;
  readonly subtype?: FolderSubtype;
  /**
   * Partial and optional, because a virtual folder may have no counters in the store yet. Real
   * folders pass their whole entry.
   */
  readonly counters?: Partial<FolderCounters>;
  readonly level?: number;
  /** Only for nested folders, whose `title` is shorter. */
  readonly fullName?: string;
  readonly clearIcon?: React.ReactNode;
}

function Entry({ title, icon, id, subtype, counters = {}, level, fullName, clearIcon }: EntryProps) {
  const dispatch = useAppDispatch();
  // Missing counters are shown as 0. The unread number is also forced to 0 when the folder has no
  // letters, even if `messageUnread` still holds, say, 3.
  const { messageCount = 0, messageUnread = 0 } = counters;
  // Real folders are compared by id alone. Virtual ones all share id 0, so they need a matching
  // subtype and also no real folder selected; otherwise two entries could be highlighted at once.
  const isShown = useAppSelector(({ messages: { selectedFolderId, selectedFolderSubtype } }) =>
    id ? id === selectedFolderId : !selectedFolderId && subtype === selectedFolderSubtype,
  );
  return (
    <SideBarListItem
      title={title}
      icon={icon}
      selected={isShown}
      count={messageCount}
      unread={messageCount && messageUnread}
      level={level}
      showTooltip={fullName !== undefined}
      extraTitle={fullName}
      tooltipDelay={TOOLTIP_DELAY_MS}
      clearIcon={clearIcon}
      clickAction={() => dispatch(messagesActions.chooseFolder({ id, subtype }))}
      onCountClick={() => dispatch(messagesActions.showUnread({ id, subtype }))}
    />
  );
}

/** Side bar with the folders of the account and a button for a new letter. */
export function MailFoldersDrawer() {
  const dispatch = useAppDispatch();
  const account = useAppSelector(selectChosenAccount);
  const hasSeveral = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts.length > 1);
  // Key 0 stands in when no account is chosen; the grouping below then receives undefined instead
  // of a list.
  const folders = useAppSelector(({ messages }) => messages.folders[account?.id ?? 0]);
  const virtual = useAppSelector(({ messages }) => messages.virtualFolders);
  const isLongAction = useAppSelector(({ messages }) => messages.longAction !== undefined);
  // Folder that the user is asked about, with its title in the list; undefined keeps the dialog
  // closed. The folder is stored as it was when the icon was clicked.
  const [emptied, setEmptied] = useState<{ readonly folder: MailFolderEntry; readonly title: string }>();
  // The dialog stays rendered while `emptied` is undefined, so its text reads the title from here,
  // whereas the deletion itself uses `emptied` and does nothing without it.
  const named = useLastDefined(emptied);

  const groups = groupFoldersForDisplay(account && folders);
  // A folder that belongs to two groups would otherwise be listed twice with the same React key.
  // The set keeps its first position, so the order of the groups decides where it appears.
  const own = [...new Set(Object.values(groups).flat() as MailFolderEntry[])];
  // False both for missing counters and for a count of 0, so the entry disappears with the last
  // saved letter.
  const hasSaved = Boolean(virtual[localMail]?.messageCount);
  const areReportsApart = useAppSelector(selectAreReportsApart);
  // Delivery and read receipts have an entry of their own if the account hides them in other folders. If the account only groups
  // letters, they have one while there are any.
  const hasReports = Boolean(account?.mailAccountCommonParams?.hideReports || virtual[reports]?.messageCount);

  return (
    <>
      {account && (
        <SideBarListItem
          title="Новое сообщение"
          icon={<SquarePen />}
          tooltipDelay={TOOLTIP_DELAY_MS}
          clickAction={() => dispatch(openNewLetter({}, MAIL_ROUTE))}
        />
      )}
      {hasSeveral && (
        <Entry title="Все входящие" icon={<Inbox />} id={0} subtype={allMail} counters={virtual[allMail]} />
      )}
      {hasSaved && (
        <Entry
          title="Сохранённые письма"
          icon={<HardDrive />}
          id={0}
          subtype={localMail}
          counters={virtual[localMail]}
        />
      )}
      {(hasSeveral || hasSaved) && own.length > 0 && <hr />}
      {nestFolders(own).map(({ folder, title, level }) => {
        const Icon = folderIcon(folder.parsedFlags);
        // Only a trash folder that contains letters can be emptied. The result may be the number 0
        // rather than false, so it is used as a condition and not rendered directly.
        const canEmpty = folder.parsedFlags.Trash && folder.messageCount;
        return (
          <Entry
            key={folder.id}
            title={title}
            fullName={level > 0 ? (folder.decodedName ?? '') : undefined}
            icon={<Icon />}
            id={folder.id}
            counters={folder}
            level={level}
            clearIcon={
              canEmpty ? (
                <AppIconButton
                  small
                  title="Очистить"
                  icon={<BrushCleaning size={16} strokeWidth={2} />}
                  disabled={isLongAction}
                  clickAction={() => setEmptied({ folder, title })}
                />
              ) : undefined
            }
          />
        );
      })}
      {areReportsApart && hasReports && (
        <Entry
          title="Уведомления"
          icon={<MailCheck />}
          id={0}
          subtype={reports}
          counters={virtual[reports]}
        />
      )}
      <ConfirmDialog
        showDialog={emptied !== undefined}
        closeDialog={() => setEmptied(undefined)}
        title="Очистка папки"
        messages={[`Письма из папки «${named?.title}» будут удалены навсегда.`]}
        successText="Удалить"
        successAction={() => emptied && void dispatch(emptyFolder(emptied.folder))}
        failureText="Отмена"
        failureAction={() => {}}
      />
    </>
  );
}
