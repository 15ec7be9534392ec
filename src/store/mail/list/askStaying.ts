import type { AppThunk } from '../../state';
import { askBriefRows } from './fetchRows';
import type { ListQuery } from './listQuery';

/**
 * Reads the whole list, with little more than the ids of its rows. Leaves out letters that are being moved or deleted, which
 * the database still has there.
 */
export const askStaying =
  (question: ListQuery): AppThunk<ReturnType<typeof askBriefRows>> =>
  async (_dispatch, getState) => {
    const leftBefore = getState().messages.leavingTo;
    const rows = await askBriefRows(question);
    const targets = { ...leftBefore, ...getState().messages.leavingTo };
    // Letters that have already been moved into this folder stay, even while other moves are pending.
    return rows.filter(({ id, folderId }) => [undefined, folderId].includes(targets[id]));
  };
