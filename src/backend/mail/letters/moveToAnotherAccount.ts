import type { MoveBetweenAccountsRequest } from '../../../types/mailRequests';
import type { MessageMoveResult } from '../../../types/mailResults';
import { notYet } from '../notYet';

export const moveMessagesToAnotherAccount = (
  _request: MoveBetweenAccountsRequest,
): Promise<MessageMoveResult[]> => notYet('moveMessagesToAnotherAccount');
