import { BrushCleaning, HardDrive, Inbox, MailCheck, SquarePen } from 'lucide-react';
import { useState } from 'react';
import { FolderFlag, FolderSubtype } from '../../../constants/mailFlags';
import { groupFoldersForDisplay } from '../../../shared/mailFolderGroups';
import { selectChosenAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { openNewLetter } from '../../../store/mail/drafts/openNewLetter';
import { emptyTrash } from '../../../store/mail/letters/changeLetterPlace';
import { messagesActions } from '../../../store/mail/messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/AppIconButton';
import { ConfirmDialog } from '../../common/ConfirmDialog';
import { SideBarListItem } from '../../common/SideBarListItem';
import { folderIcon } from './folderIcon';

const { allMail, localMail, reports } = FolderSubtype;
const TOOLTIP_DELAY_MS = 100;

interface Entry {
  readonly title: string;
  readonly icon: React.ReactNode;
  /** 0 for the virtual folder of this kind. */
  readonly id: number;
  readonly subtype?: FolderSubtype;
  readonly count?: number;
  readonly unread?: number;
}

/** Chooses whose letters the list shows, and begins a new one. */
export function MailFoldersDrawer() {
  const dispatch = useAppDispatch();
  const account = useAppSelector(selectChosenAccount);
  const hasSeveral = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts.length > 1);
  const folders = useAppSelector(({ messages }) => messages.folders[account?.id ?? 0]);
  const virtual = useAppSelector(({ messages }) => messages.virtualFolders);
  const shownId = useAppSelector(({ messages }) => messages.selectedFolderId);
  const shownSubtype = useAppSelector(({ messages }) => messages.selectedFolderSubtype);
  const filter = useAppSelector(({ messages }) => messages.filter);
  const [isEmptying, setIsEmptying] = useState(false);

  const groups = groupFoldersForDisplay(account && folders);
  const own = [...new Set(Object.values(groups).flat() as MailFolderEntry[])];
  const savedCount = virtual[localMail]?.messageCount ?? 0;

  const entry = ({ title, icon, id, subtype, count, unread }: Entry, clearIcon?: React.ReactNode) => (
    <SideBarListItem
      key={id || `virtual${subtype}`}
      title={title}
      icon={icon}
      selected={id ? id === shownId : !shownId && subtype === shownSubtype}
      count={count}
      unread={count ? unread : 0}
      tooltipDelay={TOOLTIP_DELAY_MS}
      clearIcon={clearIcon}
      clickAction={() => dispatch(messagesActions.chooseFolder({ id, subtype }))}
      onCountClick={() => {
        dispatch(messagesActions.chooseFolder({ id, subtype }));
        dispatch(messagesActions.saveFilterParams({ ...filter, readStatus: '=', folder: id }));
      }}
    />
  );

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
      {hasSeveral &&
        entry({
          title: 'Все входящие',
          icon: <Inbox />,
          id: 0,
          subtype: allMail,
          count: virtual[allMail]?.messageCount ?? 0,
          unread: virtual[allMail]?.messageUnread,
        })}
      {own.map((folder) => {
        const Icon = folderIcon(folder.parsedFlags);
        const canEmpty = (folder.flags ?? 0) & FolderFlag.FolderFlagTrash && folder.messageCount;
        return entry(
          {
            title: folder.decodedName ?? '',
            icon: <Icon />,
            id: folder.id,
            count: folder.messageCount ?? 0,
            unread: folder.messageUnread,
          },
          canEmpty ? (
            <AppIconButton
              small
              title="Очистить"
              icon={<BrushCleaning size={16} strokeWidth={2} />}
              clickAction={() => setIsEmptying(true)}
            />
          ) : undefined,
        );
      })}
      {account && (savedCount > 0 || account.mailAccountCommonParams?.hideReports) && <hr />}
      {savedCount > 0 &&
        entry({
          title: 'Сохранённые письма',
          icon: <HardDrive />,
          id: 0,
          subtype: localMail,
          count: savedCount,
        })}
      {account?.mailAccountCommonParams?.hideReports &&
        entry({
          title: 'Уведомления',
          icon: <MailCheck />,
          id: 0,
          subtype: reports,
          count: virtual[reports]?.messageCount ?? 0,
          unread: virtual[reports]?.messageUnread,
        })}
      <ConfirmDialog
        showDialog={isEmptying}
        closeDialog={() => setIsEmptying(false)}
        title="Очистка папки"
        messages={['Письма из папки будут удалены навсегда.']}
        successText="Удалить"
        successAction={() => void dispatch(emptyTrash(account?.id ?? 0))}
        failureText="Отмена"
        failureAction={() => {}}
      />
    </>
  );
}
