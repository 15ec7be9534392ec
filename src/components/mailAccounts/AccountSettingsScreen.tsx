import { styled } from '@mui/material/styles';
import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { type ReactNode, useState } from 'react';
import { AccountPage } from '../../store/mail/accounts/editMailAccount';
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { userActions } from '../../store/user/userSlice';
import { Stacked } from '../common/layout';
import { useTabKey, useTabRoute } from '../shell/tabPlace';
import { ConnectionTab } from './connection/ConnectionTab';
import { HandlingTab } from './HandlingTab';
import { MailingsTab } from './mailings/MailingsTab';
import { RulesTab } from './rules/RulesTab';
import { SecurityTab } from './SecurityTab';
import { UnsavedQuestion } from '../common/UnsavedQuestion';
import { SignaturesTab } from './signatures/SignaturesTab';

const Page = styled(Stacked)(({ theme: { look, palette } }) => ({
  backgroundColor: palette.background.paper,
  '& > .tabs': {
    flexShrink: 0,
    padding: `5px 24px 0 ${look.size.textStart}px`,
    borderBottom: `1px solid ${look.line.soft}`,
  },
}));

const TABS = ['Безопасность', 'Подключение', 'Общие', 'Подписи', 'Сортировка писем', 'Рассылка файлов'];
const CONNECTION = AccountPage.connection;

/** All settings of one mail account. They are stored as soon as they are changed, but for the connection. */
export function AccountSettingsScreen() {
  const accountId = Number(useTabKey());
  // A closed tab is drawn for a moment longer, and the account may have been removed.
  const isThere = useAppSelector((state) => selectAccount(state, accountId) !== undefined);
  return isThere && <AccountSettings accountId={accountId} />;
}

function AccountSettings({ accountId }: { readonly accountId: number }) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const tab = useAppSelector(({ user }) => user.userTabs.find((one) => one.route === route));
  const asked = tab?.index ?? 0;
  const [isEdited, setIsEdited] = useState(false);
  // Whatever leads to another page: the user first decides what becomes of the changed connection.
  const isHeld = isEdited && asked !== CONNECTION;
  const shown = isHeld ? CONNECTION : asked;

  const show = (index: number): void => {
    if (tab) dispatch(userActions.changeCurrentTab({ ...tab, index }));
  };
  const pages: readonly ReactNode[] = [
    <SecurityTab key={0} accountId={accountId} />,
    <ConnectionTab key={1} accountId={accountId} onEdited={setIsEdited} />,
    <HandlingTab key={2} accountId={accountId} />,
    <SignaturesTab key={3} accountId={accountId} />,
    <RulesTab key={4} accountId={accountId} />,
    <MailingsTab key={5} accountId={accountId} />,
  ];
  return (
    <Page>
      <Tabs
        className="tabs"
        value={shown}
        onChange={(_, index: number) => show(index)}
        aria-label="Настройки"
      >
        {TABS.map((label, index) => (
          <Tab
            key={label}
            label={label}
            id={`simple-tab-${index}`}
            aria-controls={`simple-tabpanel-${index}`}
          />
        ))}
      </Tabs>
      <Stacked role="tabpanel" id={`simple-tabpanel-${shown}`} aria-labelledby={`simple-tab-${shown}`}>
        {pages[shown]}
      </Stacked>
      <UnsavedQuestion isOpen={isHeld} close={() => show(CONNECTION)} leave={() => setIsEdited(false)} />
    </Page>
  );
}
