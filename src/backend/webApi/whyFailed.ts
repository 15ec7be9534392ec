import { causeInWords } from '../../shared/text/causeInWords';
import { ApiFailure } from './ApiFailure';
import { isLocal, type Command } from './runningCommands';

const BEGIN_ANEW =
  'Откройте ссылку позже или начните операцию на сайте сервиса заново. Если не поможет, обратитесь в его поддержку';
const LOOK_AT_CALL = 'Проверьте параметры вызова в программе, из которой он пришёл';

/**
 * Returns for the user why a command has failed and what they can do. The message for the service may follow, for the journal.
 */
export function whyFailed(command: Command, error: unknown, message: string): string {
  const advice = isLocal(command) ? LOOK_AT_CALL : BEGIN_ANEW;
  const { explanation, isOwnFault } = error instanceof ApiFailure ? error : {};
  if (explanation && isOwnFault && !isLocal(command)) return `${explanation}: ${message}`;
  const cause = causeInWords({ text: message });
  if (explanation || !cause) return `${explanation ?? unsaid(command, error)}. ${advice}: ${message}`;
  // `cause` is either the end of `message` or the translation of an error code. A translation already contains advice, and the
  // window shows it instead of `message`.
  return message.endsWith(cause) ? `${message.replace(/\.$/, '')}. ${advice}` : message;
}

function unsaid(command: Command, error: unknown): string {
  if (isLocal(command)) return 'Вызов не выполнен';
  const service = `веб-сервиса ${new URL(command.responseUrl).host}`;
  return error instanceof ApiFailure
    ? `Программа не понимает заказ ${service}`
    : `Не удалось выполнить заказ ${service}`;
}
