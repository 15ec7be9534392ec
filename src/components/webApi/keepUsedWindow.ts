import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import { selectCommandOfTab } from '../../store/webApi/commandTabs';

const GAP_MS = 1000;

/**
 * When the commands of web services have ended, the main process hides the window again if it was hidden before. This calls
 * `keepWindow` to prevent that when the user clicks or types in a tab that belongs to no command.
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
