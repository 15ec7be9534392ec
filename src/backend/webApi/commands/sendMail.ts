import { readableText } from '../../../../platform/mail/mime/textOfHtml';
import { textToHtml } from '../../../../platform/mail/mime/textToHtml';
import { APP_WITH_MAIL } from '../../../constants/build';
import type { LetterRequest } from '../../../types/webApi';
import { ApiFailure } from '../ApiFailure';
import { answerService } from '../answerService';
import { askParameters, asList, asRecord, asText, defaultDiagnostics } from '../askParameters';
import { askUser } from '../askUser';
import { isLetterSent, isLocal, setMethod, type Command } from '../runningCommands';
import { reportToUser } from '../reportToUser';
import { waitForService } from '../waitForService';
import { makeOrderFolder, removeOrderFolder } from './orderFolder';
import { fetchFiles } from './signAndEncrypt/getFiles';
import { asFileRef } from './signAndEncrypt/readOrder';

const PARAMETERS = 'sendMail.parameters';
const STATUS = 'sendMail.status';

/** Lets the user complete and send a letter that a service, a local program or a `mailto:` link has begun. */
export async function runSendMail(command: Command): Promise<void> {
  if (!APP_WITH_MAIL) throw new ApiFailure(PARAMETERS, 'Эта версия программы не отправляет писем');
  const given = await readLetter(command);
  setMethod(command, STATUS);
  const folder = await makeOrderFolder(command);
  const attachments = asList(given.attachments).map(asFileRef);
  const fetch = () => fetchFiles(command, attachments, folder);
  const { files, missing } = await (isLocal(command)
    ? fetch()
    : waitForService(command, command.responseUrl, fetch));
  for (const { name, why } of missing) tellMissing(name, why);

  const question = { ...(await letterOf(given)), files };
  const { isCanceled } = await askUser('newLetter', command, question).catch(async (error: unknown) => {
    // The window has crashed, but the letter may have been sent.
    if (await isLetterSent(command)) return { isCanceled: false };
    throw error;
  });
  // Not reached if the command was aborted (`over`) before the letter was sent: the user then keeps the letter, which still needs
  // these files.
  await removeOrderFolder(folder);
  // A local call has no service to answer. The user sees in the window whether the letter was sent.
  if (isLocal(command)) return;
  const params = { id: command.id, status: isCanceled ? 'canceled' : 'success' };
  await answerService(command, JSON.stringify({ jsonrpc: '2.0', method: STATUS, params }));
}

/** Warns the user that the letter lacks an attachment. */
const tellMissing = (name: string, why?: string) =>
  reportToUser([`Не удалось получить вложение ${name}`, why].filter(Boolean).join('. '), {
    title: 'Письмо без вложения',
  });

async function readLetter(command: Command): Promise<Readonly<Record<string, unknown>>> {
  const diagnostic = isLocal(command) ? undefined : await defaultDiagnostics();
  const answer = await askParameters(command, PARAMETERS, { diagnostic });
  const letter = isLocal(command) ? answer : asRecord(asRecord(asRecord(answer.result).props).paramsData);
  if (Object.keys(letter).length === 0) throw new ApiFailure(PARAMETERS, 'Property "props" can`t empty');
  return asRecord(letter);
}

const texts = (given: unknown): readonly string[] => asList(given).map(asText).filter(Boolean);

/** Keeps only the text of a page that could block the window. */
async function toSafeHtml(html: string): Promise<string> {
  // Imported only when needed, because the HTML parser is large.
  const { isHtmlTooComplex } = await import('../../../../platform/mail/mime/isHtmlTooComplex');
  return isHtmlTooComplex(html) ? textToHtml(readableText(html)) : html;
}

const letterOf = async (given: Readonly<Record<string, unknown>>): Promise<Omit<LetterRequest, 'files'>> => ({
  to: texts(given.to),
  cc: texts(given.cc),
  bcc: texts(given.bcc),
  subject: asText(given.subject),
  content: asText(given.content),
  htmlContent: await toSafeHtml(asText(given.htmlContent)),
  deliveryReport: given.deliveryReport === true,
  readReport: given.readReport === true,
  sign: given.sign === true,
  encrypt: given.encrypt === true,
});
