/*
 * Shows the settings of one mail account as six tabbed pages. The selected index is kept in the
 * user's tab in the store, while the flag for unsaved connection settings is local and set by
 * `ConnectionTab`. Both together decide which page is rendered: a click changes the store first,
 * and the page follows only if no unsaved edits hold it back.
 */
import { type ReactNode, useId, useState } from 'react';
import { AccountPage } from '../../store/mail/accounts/editMailAccount';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { Stacked } from '../common/layout';
import { PageTabs } from '../common/panels/PageTabs';
import { TabPanel } from '../common/panels/TabPanel';
import { useTabKey, useTabRoute } from '../shell/tabPlace';
import { useUnsavedChanges } from '../shell/useUnsavedChanges';
import { ConnectionTab } from './connection/ConnectionTab';
import { MailingsTab } from './mailings/MailingsTab';
import { MailSecurityTab } from './MailSecurityTab';
import { MessageHandlingTab } from './MessageHandlingTab';
import { UnsavedQuestion } from '../common/dialogs/UnsavedQuestion';
import { MailRulesTab } from './rules/MailRulesTab';
import { MailSignaturesTab } from './signatures/MailSignaturesTab';

/**
 * The position is the index of the page. This order, the order of `pages` and
 * `AccountPage.connection` must agree, otherwise a title opens the wrong page or the wrong page is
 * held.
 */
const TABS = ['Безопасность', 'Подключение', 'Общие', 'Подписи', 'Сортировка писем', 'Рассылка файлов'];
const CONNECTION = AccountPage.connection;

/** Settings of a mail account. Switches and mail signatures are stored at once, forms only when the user saves them. */
export function AccountSettingsScreen() {
  const accountId = Number(useTabKey());
  // When the account is removed, its tab is still rendered for a moment.
  const isThere = useAppSelector((state) => selectAccount(state, accountId) !== undefined);
  // The check sits outside `MailAccountSettings` because pages such as `MailSecurityTab` read
  // fields of the account without testing that it exists.
  return isThere && <MailAccountSettings accountId={accountId} />;
}

function MailAccountSettings({ accountId }: { readonly accountId: number }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const row = useId();
  const tab = useAppSelector(({ user }) => user.userTabs.find((one) => one.route === route));
  // Falls back to the first page if the tab is not found or has no index yet.
  const asked = tab?.index ?? 0;
  const [isEdited, setIsEdited] = useState(false);
  useUnsavedChanges(isEdited);
  // If the page with the connection settings has unsaved changes, it stays open until the user has decided about them.
  const isHeld = isEdited && asked !== CONNECTION;
  // Say the connection page is edited and the user clicks index 3: `asked` is 3, but `shown` stays
  // on the connection page and the question opens. Closing it stores the connection index again,
  // and leaving clears `isEdited`, so `shown` becomes 3.
  const shown = isHeld ? CONNECTION : asked;

  const show = (index: number): void => {
    if (tab) dispatch(userActions.changeCurrentTab({ ...tab, index }));
  };
  // Only `pages[shown]` is mounted, so switching pages discards the local state of the one before.
  const pages: readonly ReactNode[] = [
    <MailSecurityTab key={0} accountId={accountId} />,
    <ConnectionTab key={1} accountId={accountId} onEdited={setIsEdited} />,
    <MessageHandlingTab key={2} accountId={accountId} />,
    <MailSignaturesTab key={3} accountId={accountId} />,
    <MailRulesTab key={4} accountId={accountId} />,
    <MailingsTab key={5} accountId={accountId} />,
  ];
  return (
    <Stacked sx={{ backgroundColor: 'background.paper' }}>
      <PageTabs
        {...{ row }}
        label="Настройки"
        titles={TABS}
        value={shown}
        onChange={show}
        isOfScreen
        style={{ paddingTop: 5 }}
      />
      <TabPanel as={Stacked} {...{ row }} index={shown}>
        {pages[shown]}
      </TabPanel>
      <UnsavedQuestion isOpen={isHeld} close={() => show(CONNECTION)} leave={() => setIsEdited(false)} />
    </Stacked>
  );
}
