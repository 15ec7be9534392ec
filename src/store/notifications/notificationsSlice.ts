import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { AppNotification, SyncStatInfo } from '../../types/syncProgress';
import type { RootState } from '../state';
import { progressText } from './progressText';

export interface NotificationsState {
  /** The progress of a synchronisation under way; empty when there is none. */
  currentNotification: string;
  /** All runs under way that have something to tell, in their order. The first is shown, and the next once it has ended. */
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
      // A run whose end was never told has ended with its process: the same process now tells of another.
      const runs = state.runs.filter((one) => one.info.process === info.process);
      const place = runs.findIndex((one) => one.info.run === info.run);
      const text = progressText(info);
      // Fast runs that find nothing come several times a minute: nobody needs to see them.
      const isRoutine = info.syncType === FAST && !info.messagesTotal;
      if (place >= 0) runs.splice(place, 1, ...(text ? [{ info, text }] : []));
      else if (text && !isRoutine) runs.push({ info, text });
      state.runs = runs;
      state.currentNotification = runs[0]?.text ?? '';
    },
  },
});

export const { addNotification } = notificationsSlice.actions;

/** Whether the account of this name has just been added, and its first letters are still on their way. */
export const selectIsFirstFetch = ({ notifications }: RootState, accountName = ''): boolean =>
  notifications.runs.some(({ info }) => info.syncType === FIRST && info.accountName === accountName);
