/*
 * Joins the account button of the top bar with its drawer and the dialog for deleting an account.
 * The route decides what the button shows and what a choice does: on the mail route it concerns
 * the selected account, elsewhere the sender of the draft in this tab. Inside the drawer,
 * `viewedId` switches between the list and the settings of one account. Deleting starts from those
 * settings and first asks the store about saved letters; the answer opens the dialog.
 */
import { Mail, Pencil, Trash2, UserPlus } from 'lucide-react';
import { useState } from 'react';
import { chooseMailAccount } from '../../../store/mail/accounts/loadMailAccounts';
import { editMailAccount } from '../../../store/mail/accounts/editMailAccount';
import { hasSavedLetters } from '../../../store/mail/accounts/removeAccount';
import { selectAccount } from '../../../store/mail/accounts/mailAccountsSlice';
import { changeSender } from '../../../store/mail/drafts/changeSender';
import { MAIL_ROUTE } from '../../../store/mail/messagesState';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { MailAccountRecord } from '../../../types/mailAccount';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { TopBarButton } from '../../shell/topBar/TopBarButton';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { useTabKey, useTabRoute } from '../../shell/tabPlace';
import { addMailAccount } from '../addMailAccount';
import { AccountAvatar } from './AccountAvatar';
import { AccountList } from './AccountList';
import { DeleteAccountDialog } from './DeleteAccountDialog';
import { MailAccountSettingsView } from './MailAccountSettingsView';

const ADDING = addMailAccount('Добавить аккаунт');

/** Button with the selected account or, for a letter being written, its sender. It opens a panel with all accounts. */
export function MailAccountsPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const key = useTabKey();
  const isLetter = route !== MAIL_ROUTE;
  // Without accounts the button starts adding one at once, because the drawer would have nothing
  // to choose from.
  const hasAccounts = useAppSelector(({ mailAccounts }) => mailAccounts.mailAccounts.length > 0);
  // A draft that is missing or has no `profileId` gives id 0, which stands for no account, as in
  // `viewedId`.
  const chosen = useAppSelector((state) =>
    selectAccount(
      state,
      isLetter
        ? (state.messages.messageDrafts[key]?.message.profileId ?? 0)
        : state.mailAccounts.choosedMailAccountId,
    ),
  );
  const [isOpen, setIsOpen] = useState(false);
  /** Id of the account whose settings are shown instead of the list; 0 while the list is shown. */
  const [viewedId, setViewedId] = useState(0);
  // Looked up by id on each store change, so edits appear at once. When the account is no longer
  // found, the drawer falls back to the list and the dialog unmounts.
  const viewed = useAppSelector((state) => selectAccount(state, viewedId));
  /** The account that the user wants to delete. The dialog opens as soon as `hasSavedLetters` is known. */
  const [question, setQuestion] = useState<{ readonly id: number; readonly hasSavedLetters?: boolean }>();

  const close = (): void => setIsOpen(false);
  // Clearing the question also discards an answer still on its way: if the user asks about account
  // 3 and then views 5, the result for 3 matches nothing and opens no dialog.
  const view = (id: number): void => {
    setViewedId(id);
    setQuestion(undefined);
  };
  // `close` leaves `viewedId` as it is, so without this reset the drawer would reopen on the
  // settings viewed last.
  const open = (): void => {
    view(0);
    setIsOpen(true);
  };
  async function askToDelete(id: number): Promise<void> {
    // Without `hasSavedLetters` the dialog stays closed. Both true and false open it, since only
    // undefined means that the answer is pending.
    setQuestion({ id });
    const has = await dispatch(hasSavedLetters(route, id));
    // The user may have opened another account in the meantime.
    setQuestion((asked) => (asked?.id === id ? { id, hasSavedLetters: has } : asked));
  }
  const add = (): void => {
    close();
    dispatch(ADDING.run);
  };
  // In a letter this changes only the sender of the draft in this tab, and the selected account
  // stays the same.
  const choose = (account: MailAccountRecord): void => {
    close();
    if (isLetter) dispatch(changeSender(key, account));
    else void dispatch(chooseMailAccount(account.id ?? 0));
  };
  const actions = viewed && (
    <>
      <AppIconButton
        title="Редактировать"
        icon={<Pencil />}
        clickAction={() => {
          close();
          dispatch(editMailAccount(viewed, { parentRoute: route }));
        }}
      />
      <AppIconButton title="Удалить" icon={<Trash2 />} clickAction={() => void askToDelete(viewedId)} />
    </>
  );
  const nobody = isLetter ? 'Аккаунт не выбран' : 'Добавить аккаунт';
  return (
    <>
      <TopBarButton
        icon={isLetter ? Mail : UserPlus}
        picture={chosen && <AccountAvatar account={chosen} />}
        label={chosen?.mailAccountConnectionParams.mail ?? nobody}
        onClick={hasAccounts ? open : add}
      />
      <TopBarDrawer
        isOpen={isOpen}
        close={close}
        title={viewed ? (viewed.mailAccountConnectionParams.name ?? '') : 'Почтовый аккаунт'}
        back={viewed && (() => view(0))}
        actions={actions}
      >
        {viewed ? (
          <MailAccountSettingsView account={viewed} />
        ) : (
          <AccountList chosenId={chosen?.id} view={({ id = 0 }) => view(id)} {...{ choose, add }} />
        )}
      </TopBarDrawer>
      {viewed && (
        <DeleteAccountDialog
          key={viewedId}
          account={viewed}
          hasSavedLetters={question?.hasSavedLetters ?? false}
          isOpen={question?.hasSavedLetters !== undefined}
          // Removing an account takes a while. When it ends, the dialog for another account must stay open.
          close={() => setQuestion((asked) => (asked?.id === viewedId ? undefined : asked))}
        />
      )}
    </>
  );
}
