import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import { selectCommandOfTab } from '../../store/webApi/commandTabs';

const GAP_MS = 1000;

/**
 * When a command of a web service ends, the main process hides the window again. If the user clicks or types in a tab of their
 * own, `keepWindow` prevents that.
 */
export const keepUsedWindow = (): AppThunk => (_, getState) => {
  let toldAt = -Infinity;
  const tell = ({ target, timeStamp }: Event): void => {
    if (timeStamp - toldAt < GAP_MS || (target as Element).closest('.MuiModal-root')) return;
    if (selectCommandOfTab(getState(), selectCurrentRoute(getState()))) return;
    toldAt = timeStamp;
    void requestMain('keepWindow');
  };
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, tell, true);
};
