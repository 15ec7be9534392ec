import type { MailError } from '../../../../platform/mail/connection/MailError';

/** What a server has said is one sentence with who has said it, whatever stands in it; other failures are told as they are. */
export const reasonOf = ({ failure, message }: MailError): string =>
  ['connection', 'brokenOff', 'uncertain', 'unreadable', 'noTls', 'needsTls'].includes(failure)
    ? message
    : `Ответ сервера – ${message.replaceAll(': ', ', ')}`;
