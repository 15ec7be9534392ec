import { saveAccount } from '../../store/mail/accounts/saveAccount';
import type { Area } from '../shell/area';
import { AccountSettingsScreen } from './AccountSettingsScreen';

const mailAccounts: Area = {
  screens: [
    {
      path: '/editMailAccount/:index',
      title: 'Редактирование почты',
      Component: AccountSettingsScreen,
    },
  ],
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
