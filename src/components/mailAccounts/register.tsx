import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { saveAccount } from '../../store/mail/accounts/saveAccount';
import type { Area } from '../shell/area';
import { AccountSettingsScreen } from './AccountSettingsScreen';
import { AccountSwitcher } from './switcher/AccountSwitcher';
import { AccountWizard } from './wizard/AccountWizard';
import { showFailedRule } from './rules/showFailedRule';
import { releaseSignatures } from './signatures/signatures';

const mailAccounts: Area = {
  screens: [
    { path: '/addMailAccount/:index', title: 'Добавить аккаунт', Component: AccountWizard },
    {
      path: '/editMailAccount/:index',
      title: (state, key) =>
        `Настройки ${selectAccount(state, Number(key))?.mailAccountConnectionParams.mail ?? 'почты'}`,
      Component: AccountSettingsScreen,
    },
  ],
  panels: [{ routes: ['mail', 'message', 'messageDraft'], order: 30, Component: AccountSwitcher }],
  noticeLinks: [
    {
      phrase: 'Ошибка обработки писем',
      links: [{ label: 'Перейти к правилу', run: showFailedRule }],
    },
  ],
  onTabClosed: ({ route, index }) =>
    route === 'editMailAccount' ? releaseSignatures(Number(index)) : undefined,
  certificateOwners: {
    mailAccount: {
      isSingle: true,
      add: (certificate, { key, route }) =>
        saveAccount(route, Number(key), {
          mailAccountSafetyParams: { certificate, addSignInfoToLetters: true },
        }),
      // A second click takes nothing away: the account's settings have a button for that.
      remove: () => undefined,
    },
  },
};

export default mailAccounts;
