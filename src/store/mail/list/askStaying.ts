import type { AppThunk } from '../../state';
import { askBriefRows } from './fetchRows';
import type { ListQuery } from './listQuery';

/**
 * The whole list as the window shows it, with little more than the ids of its rows. The store still has letters there that have
 * left the window, and that the user has sent elsewhere.
 */
export const askStaying =
  (question: ListQuery): AppThunk<ReturnType<typeof askBriefRows>> =>
  async (_dispatch, getState) => {
    const leftBefore = getState().messages.leavingTo;
    const rows = await askBriefRows(question);
    const targets = { ...leftBefore, ...getState().messages.leavingTo };
    // Those that have arrived stay there, also while a silent server draws out the end of other moves.
    return rows.filter(({ id, folderId }) => [undefined, folderId].includes(targets[id]));
  };
