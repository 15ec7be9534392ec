import { hostname } from 'node:os';
import { textOfHtml } from '../../../../platform/mail/mime/textOfHtml';
import { uuidv4 } from '../../../shared/uuidv4';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageAttachmentInput } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import type { SendError, SendObstacle } from '../../../types/messages';
import { failure, isErrorMsg, messageOf } from '../../failure';
import { takeInlineImages } from '../../messages/takeInlineImages';
import { dataBase } from '../../singletons';
import { buildAndSendMessage } from './buildAndSendMessage';
import { fewCopies } from './saveSentCopy';

export interface AutomaticLetter {
  readonly account: MailAccountProfile;
  readonly message: MailMessage;
  readonly attaches: readonly MessageAttachmentInput[];
}

/** The name of a computer may have letters that no header can carry. */
export const newAutomaticId = (): string => `${uuidv4()}@${encodeURIComponent(hostname())}`;

/** The pictures that a mail signature shows. */
export function signaturePictures(html: string): MessageAttachmentInput[] {
  // Whatever else is found here is no picture of a signature.
  const signCids = Array.from(html.matchAll(/\bcid:([^"'\s>]+)/gi), ([, cid]) => cid!);
  return [...takeInlineImages(dataBase, { signCids, messageCids: [] })].map(
    ({ name, content, contentId }) => ({ name, content, contentId }),
  );
}

/** For readers whose programs show no HTML. */
const plainText = (html: string): string =>
  textOfHtml(html)
    .map((line) => line.replace(/\s+/g, ' ').trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();

/** For the letters after one that a server has not answered for: each would wait for as long. */
const NOT_TRIED: SendError = {
  title: 'Ошибка соединения',
  text: 'Сервер не подтвердил, что принял предыдущее письмо',
  obstacle: 'unreachable',
};

/**
 * Sends the letters of one run that nobody has written by hand. There may be thousands: an account whose server does not let
 * it in is not tried again for each.
 */
export class AutomaticSender {
  private readonly unreachable = new Map<number, unknown>();

  isUnreachable(accountId: number): boolean {
    return this.unreachable.has(accountId);
  }

  /** Is rejected as `buildAndSendMessage` is. */
  async send(
    { account, message, attaches }: AutomaticLetter,
    beforeEnd?: () => void,
  ): Promise<MailOperationResult> {
    if (this.isUnreachable(account.id)) throw this.unreachable.get(account.id);
    await fewCopies();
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

/** What has kept a letter from going out, by what `buildAndSendMessage` was rejected with. */
export const obstacleIn = (errors: unknown): SendObstacle | undefined =>
  (errors as readonly SendError[]).find(({ sent, obstacle }) => !sent && obstacle)?.obstacle;

/** The functions that a failure has come through. */
const WAY = /^([a-z]+[A-Z]\w*: )+/;

/**
 * Why something has failed, be it a letter, which is rejected with a list. No colon parts what has failed from its cause: the
 * window would leave that to the journal.
 */
export const reasonsOf = (error: unknown): string =>
  [error]
    .flat()
    .map((one) =>
      isErrorMsg(one) ? [one.title, one.text?.replace(WAY, '')].filter(Boolean).join('.\n') : messageOf(one),
    )
    .join('\n');
