/*
 * Bundles what mail contributes to the application into one `Area` value: state slices, screens, a
 * menu entry, a dialog panel, a push handler, a start action, placeholders and service routes. The
 * module only builds this object. `loadMailAccounts` and `handleSyncResults` are handed over as
 * references and not called here, whereas `lazyPart` and `addMailAccount` are called while the
 * module is evaluated.
 */
import { Inbox, Lock, Mail, MousePointerClick } from 'lucide-react';
import { loadMailAccounts } from '../../store/mail/accounts/loadMailAccounts';
import { mailAccountsSlice } from '../../store/mail/accounts/mailAccountsSlice';
import { handleSyncResults } from '../../store/mail/folders/synchronise';
import { messagesSlice } from '../../store/mail/messagesSlice';
import { MAIL_ROUTE } from '../../store/mail/messagesState';
import { addMailAccount } from '../mailAccounts/addMailAccount';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { selectFilterChips } from './filter/filterChips';
import { MoveLettersPanel } from './folders/MoveToFolderPanel';
import { selectHasMail } from './hasMail';
import { MailScreen } from './MailScreen';
import { ManualSyncButton } from './ManualSyncButton';

/**
 * `MAIL_ROUTE` is used by both the list screen and the menu entry, so the two cannot drift apart.
 */
const mail: Area = {
  slices: [messagesSlice, mailAccountsSlice],
  screens: [
    {
      path: MAIL_ROUTE,
      title: 'Почта',
      Component: MailScreen,
      TitleExtras: ManualSyncButton,
      isSection: true,
      hasDrawer: selectHasMail,
      search: {
        isShown: selectHasMail,
        text: ({ messages }) => messages.filter.containWords,
        chips: selectFilterChips,
        Filter: lazyPart('MailFilterForm'),
        // Read from a flag of its own and not derived from `containWords`, so an empty search text
        // does not by itself mean that the list is unfiltered.
        isFiltered: ({ messages }) => messages.isFilterActive,
      },
    },
    {
      path: '/viewMessage/:index',
      title: 'Просмотр письма',
      Component: lazyPart('MessageViewScreen'),
    },
  ],
  menu: [{ label: 'Почта', route: MAIL_ROUTE, icon: Mail, order: 10 }],
  dialogs: [MoveLettersPanel],
  pushes: { autoSyncMail: handleSyncResults },
  start: loadMailAccounts,
  placeholders: {
    messages: { icon: Inbox, text: 'Здесь пока нет писем' },
    firstMessages: { icon: Inbox, text: 'Получаем первые письма' },
    mailAccount: {
      icon: Mail,
      text: 'Добавьте почту, чтобы получать и отправлять письма',
      action: addMailAccount('Добавить почту'),
    },
    encryptedLetter: { icon: Lock, text: 'Не удалось расшифровать письмо', needsProvider: true },
    messagesInfo: { icon: MousePointerClick, text: 'Выберите письмо, чтобы прочитать его' },
  },
  service: {
    name: 'Почта',
    routes: ['mail', 'message', 'messageDraft', 'viewMessage', 'addMailAccount', 'editMailAccount'],
  },
};

export default mail;
