import { SMTPAsyncSession } from '../../../../platform/mail/smtp/SMTPAsyncSession';
import { openStores } from '../../openStores';
import { dataBase } from '../../singletons';
import { Mailer } from './Mailer';

/** A worker that mails files and is killed as soon as it has done the named step. */
const [step = ''] = process.argv.slice(2);
openStores('worker');
const actors = [dataBase, SMTPAsyncSession.prototype] as unknown as Record<
  string,
  (...given: unknown[]) => unknown
>[];
const actor = actors.find((one) => step in one)!;
const act = actor[step]!;
actor[step] = async function (this: unknown, ...given) {
  await act.apply(this, given);
  process.kill(process.pid, 'SIGKILL');
};
await new Mailer(1e9, 1e9).performSync();
