import { hostname } from 'node:os';
import { textOfHtml } from '../../../../platform/mail/mime/textOfHtml';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import type { SendError, SendObstacle } from '../../../types/messages';
import { failure, isErrorMsg, messageOf } from '../../failure';
import { takeInlineImages } from '../pictures/takeInlineImages';
import { dataBase } from '../../singletons';
import { buildAndSendMessage } from './buildAndSendMessage';
import { throttleCopyUploads } from './saveSentCopy';

export interface AutomaticLetter {
  readonly account: MailAccountProfile;
  readonly message: MailMessage;
  readonly attaches: readonly MessageAttachmentInput[];
}

/** Returns a Message-ID. The name of the computer is encoded, because headers allow only ASCII. */
export const newAutomaticId = (): string => `${uuidv4()}@${encodeURIComponent(hostname())}`;

/** Returns the inline images of a mail signature. */
export function signaturePictures(html: string): MessageAttachmentInput[] {
  // This also finds `cid:` in plain text. `takeInlineImages` ignores ids without a stored image.
  const signCids = Array.from(html.matchAll(/\bcid:([^"'\s>]+)/gi), ([, cid]) => cid!);
  return [...takeInlineImages(dataBase, { signCids, messageCids: [] })].map(
    ({ name, content, contentId }) => ({ name, content, contentId }),
  );
}

/** Returns the text for mail programs that do not show HTML. */
const plainText = (html: string): string =>
  textOfHtml(html)
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();

/**
 * Error for the letters after one that the server has not confirmed. They are not tried, as each would wait for the same
 * timeout.
 */
const NOT_TRIED: SendError = {
  title: 'Ошибка соединения',
  text: 'Сервер не подтвердил, что принял предыдущее письмо',
  obstacle: 'unreachable',
};

/**
 * Sends the automatic letters of one run, of which there may be thousands. If the server of an account cannot be reached or
 * refuses the login, the other letters of the account fail without another try.
 */
export class AutomaticSender {
  private readonly unreachable = new Map<number, unknown>();

  isUnreachable(accountId: number): boolean {
    return this.unreachable.has(accountId);
  }

  /** Rejects with a list of `SendError`. */
  async send(
    { account, message, attaches }: AutomaticLetter,
    beforeEnd?: () => void,
  ): Promise<MailOperationResult> {
    if (this.isUnreachable(account.id)) throw this.unreachable.get(account.id);
    await throttleCopyUploads();
    try {
      const whole = { ...message, preview: message.preview || plainText(message.content ?? '') };
      const params = { message: whole, attaches, sign: false, encrypted: false, isDraft: false };
      return (await buildAndSendMessage(params, account, true, beforeEnd)).result;
    } catch (errors) {
      const obstacle = obstacleIn(errors);
      if (obstacle === 'unreachable') this.unreachable.set(account.id, errors);
      if (obstacle === 'uncertain') this.unreachable.set(account.id, [failure(NOT_TRIED)]);
      throw errors;
    }
  }
}

/** Returns why a letter was not sent. `errors` is what `buildAndSendMessage` has rejected with. */
export const obstacleIn = (errors: unknown): SendObstacle | undefined =>
  (errors as readonly SendError[]).find(({ sent, obstacle }) => !sent && obstacle)?.obstacle;

/** Names of the failed functions at the beginning of an error text, as in "buildMessage: ". */
const FUNCTION_NAMES = /^([a-z]+[A-Z]\w*: )+/;

/**
 * Returns the text of an error, or of the list that `buildAndSendMessage` rejects with. A full stop joins title and text, because
 * the window leaves out what follows a colon.
 */
export const reasonsOf = (error: unknown): string =>
  [error]
    .flat()
    .map((one) =>
      isErrorMsg(one)
        ? [one.title, one.text?.replace(FUNCTION_NAMES, '')].filter(Boolean).join('.\n')
        : messageOf(one),
    )
    .join('\n');
