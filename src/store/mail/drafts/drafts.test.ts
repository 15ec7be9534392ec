import { expect, it, vi } from 'vitest';
import type { MailAccountRecord } from '../../../types/mailAccount';
import type { LetterOrder } from '../../../types/webApi';
import { createAppStore } from '../../createAppStore';
import { contactsSlice } from '../../contacts/contactsSlice';
import { receiveQuestion } from '../../webApi/questions';
import { webApiSlice } from '../../webApi/webApiSlice';
import { mailAccountsActions, mailAccountsSlice } from '../accounts/mailAccountsSlice';
import { messagesActions, messagesSlice } from '../messagesSlice';
import { closeDraft, rememberDraft } from './saveDraft';
import { sendLetter } from './sendLetter';

/** What the worker and the service that waits have heard. */
const heard: unknown[] = [];
let goesOut: ((isSent: boolean) => void) | undefined;
vi.mock('../../requests/invokeBackend', () => ({
  invokeBackend: async (name: string) => {
    const status = name !== 'sendMessage' || (await new Promise<boolean>((resolve) => (goesOut = resolve)));
    heard.push(name);
    return { data: { status } };
  },
  replyToBackendListener: (_: string, answer: unknown) => heard.push(answer),
}));

const anAccount = { id: 1, mailAccountConnectionParams: { mail: 'a@b.ru' }, mailAccountSafetyParams: {} };
const anOrder: LetterOrder = {
  ...{ to: ['c@d.ru'], cc: [], bcc: [], subject: '', content: '', htmlContent: '', files: [] },
  ...{ deliveryReport: false, readReport: false, sign: false, encrypt: false },
};

it.each([
  [
    'goes out all the same, and leaves no draft',
    true,
    ['saveMessageDraft', 'sendMessage', { isCanceled: false }],
  ],
  ['comes back when it cannot, and its service goes on waiting', false, ['saveMessageDraft', 'sendMessage']],
])('a letter whose tab is closed while it is being sent %s', async (_, isSent, expected) => {
  heard.length = 0;
  goesOut = undefined;
  const store = createAppStore([messagesSlice, mailAccountsSlice, contactsSlice, webApiSlice]);
  store.dispatch(mailAccountsActions.saveMailAccount([anAccount as MailAccountRecord]));
  store.dispatch(mailAccountsActions.saveChoosedMailAccountId(1));
  const [index, route] = ['a42', '/message/:a42'];
  const parsedURL = { command: 'sendmail', key: index, hostname: 'https://a.example', isLocal: false };
  store.dispatch(receiveQuestion({ kind: 'newLetter', parsedURL, callbackChannel: '1', question: anOrder }));
  store.dispatch(rememberDraft(index));
  store.dispatch(messagesActions.saveMessageSubject({ index, subject: 'Счёт' }));

  const sending = store.dispatch(sendLetter(index, route));
  const closing = store.dispatch(closeDraft(index, route));
  await vi.waitFor(() => goesOut!(isSent));
  await Promise.all([sending, closing]);
  expect(heard).toEqual(expected);
});
