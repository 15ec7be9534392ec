import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { AppNotification, SyncStatInfo } from '../../types/syncProgress';
import type { RootState } from '../state';
import { progressText } from './progressText';

export interface NotificationsState {
  /** Progress of the first sync in `runs`, as text. Empty if there is none. */
  currentNotification: string;
  /** Running syncs in the order of their start, except quick ones without new letters. Only the first one is shown. */
  runs: readonly { readonly info: SyncStatInfo; readonly text: string }[];
  currentNoticeTimestamp?: AppNotification['timestamp'];
  cachedNotifications: readonly AppNotification[];
}

declare module '../state' {
  interface RootState {
    readonly notifications: NotificationsState;
  }
}

const FAST = 'Быстрая';
const FIRST = 'Начальная';

const initialState: NotificationsState = { currentNotification: '', runs: [], cachedNotifications: [] };

export const notificationsSlice = createSlice({
  name: 'notificationsSlice',
  reducerPath: 'notifications',
  initialState,
  reducers: {
    addNotification: (state, { payload: { syncStatInfo: info } }: PayloadAction<AppNotification>) => {
      if (!info) return;
      // Drop the syncs of an earlier worker process. It has crashed or was restarted, so their end is never reported.
      const runs = state.runs.filter((one) => one.info.process === info.process);
      const place = runs.findIndex((one) => one.info.run === info.run);
      const text = progressText(info);
      // Do not show quick syncs without new letters, which run several times a minute.
      const isRoutine = info.syncType === FAST && !info.messagesTotal;
      if (place >= 0) runs.splice(place, 1, ...(text ? [{ info, text }] : []));
      else if (text && !isRoutine) runs.push({ info, text });
      state.runs = runs;
      state.currentNotification = runs[0]?.text ?? '';
    },
  },
});

export const { addNotification } = notificationsSlice.actions;

/** Whether the first letters of a new account are still being downloaded. */
export const selectIsFirstFetch = ({ notifications }: RootState, accountName = ''): boolean =>
  notifications.runs.some(({ info }) => info.syncType === FIRST && info.accountName === accountName);
