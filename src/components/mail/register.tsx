import { Inbox, Mail, MousePointerClick } from 'lucide-react';
import { loadMailAccounts } from '../../store/mail/accounts/loadMailAccounts';
import { mailAccountsSlice } from '../../store/mail/accounts/mailAccountsSlice';
import { messagesSlice } from '../../store/mail/messagesSlice';
import { userActions } from '../../store/user/userSlice';
import type { Area } from '../shell/area';
import { openEditor } from '../shell/openEditor';

const addMail = openEditor({
  label: 'Добавить почту',
  word: '/addMailAccount/:',
  counter: 'addMailAccountIndex',
  countOn: userActions.setAddMailAccountIndex,
});

const mail: Area = {
  slices: [messagesSlice, mailAccountsSlice],
  start: loadMailAccounts,
  placeholders: {
    messages: { icon: Inbox, text: 'Здесь пока нет писем' },
    mailAccount: {
      icon: Mail,
      text: 'Добавьте почту, чтобы получать и отправлять письма',
      action: addMail,
    },
    messagesInfo: { icon: MousePointerClick, text: 'Выберите письмо, чтобы прочитать его' },
  },
  service: {
    name: 'Почта',
    routes: ['mail', 'message', 'messageDraft', 'viewMessage', 'addMailAccount', 'editMailAccount'],
  },
};

export default mail;
