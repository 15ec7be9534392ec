import type { AppThunk } from '../../state';
import { fetchBriefRows } from './fetchRows';
import type { ListQuery } from './listQuery';

/**
 * Reads the whole list, with little more than the ids of its rows. Leaves out letters that are being moved or deleted, which
 * the database still has there.
 */
export const fetchRemainingRows =
  (question: ListQuery): AppThunk<ReturnType<typeof fetchBriefRows>> =>
  async (_dispatch, getState) => {
    const leftBefore = getState().messages.leavingTo;
    const rows = await fetchBriefRows(question);
    const targets = { ...leftBefore, ...getState().messages.leavingTo };
    // Letters that have already been moved into this folder stay, even while other moves are pending.
    return rows.filter(({ id, folderId }) => [undefined, folderId].includes(targets[id]));
  };
