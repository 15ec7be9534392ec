import { SMTPAsyncSession } from '../../../platform/mail/smtp/SMTPAsyncSession';
import { dataBase } from '../singletons';

/** Kills this process right after it has run `step`, a method of the database or of a session. */
export function dieAfter(step: string, ...sessions: object[]): void {
  const actors = [dataBase, SMTPAsyncSession.prototype, ...sessions] as Record<
    string,
    (...given: unknown[]) => unknown
  >[];
  const actor = actors.find((one) => step in one)!;
  const act = actor[step]!;
  actor[step] = async function (this: unknown, ...given) {
    await act.apply(this, given);
    process.kill(process.pid, 'SIGKILL');
  };
}
