import type { ErrorMsg } from '../../../types/errors';
import type { FlagChange } from '../../../types/messageChanges';
import { notYet } from '../notYet';

/** Changes flags in the store and then on the servers. */
export const saveFlags = (
  _changes: readonly FlagChange[],
): Promise<{ readonly status: boolean; readonly errorMsgs: readonly ErrorMsg[] }> => notYet('saveFlags');
