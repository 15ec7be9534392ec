/*
 * Passes one hostile text through methods that save, search, report and edit contacts, both as
 * values and as a field name. Meanwhile spies record what `executeQuery` and `executeCommand`
 * receive; they still call the real methods, so the statements run. At the end, no recorded
 * statement may contain the text, and the values read back must equal it.
 */
import { expect, it, vi } from 'vitest';
import type { MailAccountRecord } from '../../types/mailAccount';
import { getTableSchemaQuery, saveLocalContactQuery } from './addressBooks/contactStatements';
import { eachMailStore } from './eachMailStore.fixture';
import type { Command } from './Store';

/**
 * Pasted into SQL, its quotes and bracket could end a string, a name or a list. `DROP` is the word
 * that the check at the end searches for.
 */
const OUTSIDE = `x' OR "1"=1); DROP TABLE Preview; --`;

const store = eachMailStore();

it('no text from outside becomes part of a statement', async () => {
  const { dataBase, accountId, folders, aLetter } = store;
  const query = vi.spyOn(dataBase, 'executeQuery');
  const command = vi.spyOn(dataBase, 'executeCommand');
  /** A record in which a web service or sender has chosen all values and one field name. */
  const foreign = (...fields: string[]) =>
    Object.fromEntries([...fields, OUTSIDE].map((name) => [name, OUTSIDE]));

  const letter = foreign('subject', 'from', 'to', 'cc', 'plainText', 'htmlBody', 'messageId', 'inReplyTo');
  const id = await dataBase.messageSave({ ...aLetter(letter), references: [OUTSIDE] }, false);
  dataBase.threadMessage(id);
  dataBase.getMessages({ accountId, folderId: folders.INBOX, orderField: OUTSIDE });
  // A sort direction is a keyword, which SQL cannot take as a bound value, so an unknown one must
  // throw. An unknown `orderField` must not.
  expect(() => dataBase.getMessages({ orderAscending: OUTSIDE })).toThrow('No such sort direction');
  dataBase.getThreads({ orderField: OUTSIDE });
  const filter = { folder: 0, localMessage: false, withAttachment: false } as const;
  const texts = foreign('From', 'To', 'Subject', 'containWords', 'readStatus', 'mesageStatus');
  const contacts = [{ email: OUTSIDE, searchByFullName: OUTSIDE }];
  const request = { choosedMailAccountId: accountId, contacts, orderField: OUTSIDE };
  await dataBase.getFilteredPreviewQuery({ ...request, filter: { ...filter, ...texts } as never });
  await dataBase.getFilteredPreviewQuery({ ...request, searhParams: { searchString: OUTSIDE, folderId: 0 } });
  const report = { previewId: id, targetMessageId: OUTSIDE, reportDate: OUTSIDE, deliveryRecipient: OUTSIDE };
  dataBase.addReportInfo(report);
  dataBase.applyNewReportForMessage(accountId, report);

  const mailAccountConnectionParams = { ...foreign('mail', 'name', 'login'), incoming: {}, outgoing: {} };
  const connectionParams = { mailAccountConnectionParams, mailAccountSafetyParams: {}, id: accountId };
  await dataBase.saveMailConnProfQuery({
    connectionParams: connectionParams as never as MailAccountRecord,
    editMode: true,
  });
  const columns = dataBase.executeQuery<{ name: string }>(getTableSchemaQuery('local_contacts'), true);
  dataBase.executeCommand([saveLocalContactQuery([foreign('name', 'note')], columns) as Command], true);
  dataBase.createGroup(OUTSIDE, OUTSIDE, 0);
  const attributes = [{ type: OUTSIDE, vals: [OUTSIDE] }];
  dataBase.ldapUpdateContacts([{ dn: OUTSIDE, cn: OUTSIDE, path: OUTSIDE, attributes }], 1);
  dataBase.saveCardDavContacInfo(foreign('url', 'vCard', 'name') as never);

  // The first argument is one text or a list of texts and `Command` objects. Only the `text` of a
  // command is kept, because its bound values may rightly contain `DROP`.
  const statements = [...query.mock.calls, ...command.mock.calls]
    .flatMap(([text]) => text as string | readonly (string | Command)[])
    .map((entry) => (typeof entry === 'string' ? entry : entry.text));
  // Without this, the next check would also pass if the spies had recorded nothing.
  expect(statements.length).toBeGreaterThan(50);
  expect(statements.filter((text) => text.includes('DROP'))).toEqual([]);
  // The texts are stored unchanged.
  expect(dataBase.getPreviewById(id)).toMatchObject({ subject: OUTSIDE, references: [OUTSIDE] });
  // `connectionParams` carries the id of the existing account, so its login was replaced.
  expect(dataBase.getMailAccount(accountId).login).toBe(OUTSIDE);
  expect(dataBase.getChildGroups(0)).toMatchObject([{ name: OUTSIDE }]);
});
