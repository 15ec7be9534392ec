/*
 * Describes the mail accounts area to the shell as one object: its screens, its panel, a link for
 * notices, and what happens when a tab closes or a certificate is chosen. Tab keys are turned into
 * numbers here, because the store finds accounts by numeric id.
 */
import { selectAccount } from '../../store/mail/accounts/mailAccountsSlice';
import { saveMailAccountSettings } from '../../store/mail/accounts/saveMailAccountSettings';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { MailAccountsPanel } from './switcher/MailAccountsPanel';
import { showFailedRule } from './rules/showFailedRule';
import { releaseSignatures } from './signatures/signatures';

const mailAccounts: Area = {
  screens: [
    { path: '/addMailAccount/:index', title: 'Добавить аккаунт', Component: lazyPart('MailAccountWizard') },
    {
      path: '/editMailAccount/:index',
      // If the account is not found, the title falls back to "Настройки почты".
      title: (state, key) =>
        `Настройки ${selectAccount(state, Number(key))?.mailAccountConnectionParams.mail ?? 'почты'}`,
      Component: lazyPart('AccountSettingsScreen'),
    },
  ],
  panels: [{ routes: ['mail', 'message', 'messageDraft'], order: 30, Component: MailAccountsPanel }],
  noticeLinks: [
    {
      phrase: 'Ошибка обработки писем',
      links: [{ label: 'Перейти к правилу', run: showFailedRule }],
    },
  ],
  // Only a closed settings tab releases signatures, and only those of its own account.
  onTabClosed: ({ route, index }) =>
    route === 'editMailAccount' ? releaseSignatures(Number(index)) : undefined,
  certificateOwners: {
    mailAccount: {
      isSingle: true,
      // The certificate and `addSignInfoToLetters` are saved in one call, so choosing a
      // certificate also switches that setting on.
      add: (certificate, { key, route }) =>
        saveMailAccountSettings(route, Number(key), {
          mailAccountSafetyParams: { certificate, addSignInfoToLetters: true },
        }),
      // A second click on the certificate does not remove it, because the settings have a button for that.
      remove: () => undefined,
    },
  },
};

export default mailAccounts;
