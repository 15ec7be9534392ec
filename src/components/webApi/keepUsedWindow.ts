import { requestMain } from '../../store/requests/requestMain';
import type { AppThunk } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import { selectCommandOfTab } from '../../store/webApi/commandTabs';

const GAP_MS = 1000;

/**
 * A command that has brought the window up puts it away in the end, which may come long after the user has done his part. One
 * who works in a tab of his own by then keeps it.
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
