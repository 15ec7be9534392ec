import type { MailError } from '../../../../platform/mail/connection/MailError';

/** Returns the cause of an error. Removes colons from a server's answer, because `causeInWords` may cut a text at a colon. */
export const reasonOf = ({ failure, message }: MailError): string =>
  ['connection', 'brokenOff', 'uncertain', 'unreadable', 'noTls', 'needsTls'].includes(failure)
    ? message
    : `Ответ сервера – ${message.replaceAll(': ', ', ')}`;
