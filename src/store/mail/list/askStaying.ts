import type { AppThunk } from '../../state';
import { askBriefRows } from './askStore';
import type { ListQuestion } from './listQuestion';

/**
 * The whole list as the window shows it, with little more than the ids of its rows. The store still has letters there that have
 * left the window, and that the user has sent elsewhere.
 */
export const askStaying =
  (question: ListQuestion): AppThunk<ReturnType<typeof askBriefRows>> =>
  async (_dispatch, getState) => {
    const leftBefore = getState().messages.leavingIds;
    const rows = await askBriefRows(question);
    const leaving = new Set([...leftBefore, ...getState().messages.leavingIds]);
    return leaving.size > 0 ? rows.filter(({ id }) => !leaving.has(id)) : rows;
  };
