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
    // Leave out letters that are still being moved or deleted. `targets` (target folders by letter id) also contains finished
    // moves: these letters are already in their target folder and stay in the list.
    return rows.filter(({ id, folderId }) => [undefined, folderId].includes(targets[id]));
  };
