import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { notYet } from '../notYet';

export interface SendResult {
  readonly result: MailOperationResult;
  /** What the journal is told. */
  readonly logsInfo: readonly ErrorMsg[];
}

/**
 * Sends a letter, signed and encrypted as asked, and files a copy of it. Is rejected with a list of `SendError`; those with
 * `sent` say that the letter has gone out all the same. `isAutomatic` marks letters that nobody has written by hand, so that
 * no other machine answers them.
 */
export const buildAndSendMessage = (
  _params: SendMessageParams,
  _account?: MailAccountProfile,
  _isAutomatic?: boolean,
): Promise<SendResult> => notYet('buildAndSendMessage');
