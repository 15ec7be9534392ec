import type { MoveBetweenAccountsRequest, MoveMessagesRequest } from '../../../types/mailRequests';
import type { MailOperationResult, MessageMoveResult } from '../../../types/mailResults';
import { notYet } from '../notYet';

/** Moves letters to another folder of their account. Nothing comes back of letters whose folder is about to go. */
export const movingMessagesToFolders = (
  _request: MoveMessagesRequest,
): Promise<MailOperationResult | undefined> => notYet('movingMessagesToFolders');

export const moveMessagesToAnotherAccount = (
  _request: MoveBetweenAccountsRequest,
): Promise<MessageMoveResult[]> => notYet('moveMessagesToAnotherAccount');
