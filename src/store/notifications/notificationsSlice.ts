import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { SyncNotice } from '../../types/syncProgress';
import { progressText } from './progressText';

export interface NotificationsState {
  /** The progress of the synchronisation under way; empty when there is none. */
  currentNotification: string;
  /** Which kind of synchronisation it tells of. */
  currentSyncType?: string;
  currentNoticeTimestamp?: SyncNotice['timestamp'];
  cachedNotifications: readonly SyncNotice[];
}

declare module '../state' {
  interface RootState {
    readonly notifications: NotificationsState;
  }
}

const FAST = 'Быстрая';

const initialState: NotificationsState = { currentNotification: '', cachedNotifications: [] };

export const notificationsSlice = createSlice({
  name: 'notificationsSlice',
  reducerPath: 'notifications',
  initialState,
  reducers: {
    addNotification: (state, { payload: { syncStatInfo: info } }: PayloadAction<SyncNotice>) => {
      if (!info) return;
      // Several times a minute a fast pass finds nothing: nobody needs to see that, least of all in the place of a full one.
      const isRoutine = info.syncType === FAST && !info.messagesTotal;
      if (isRoutine && state.currentSyncType !== FAST) return;
      state.currentNotification = progressText(info);
      state.currentSyncType = state.currentNotification ? info.syncType : undefined;
    },
  },
});

export const { addNotification } = notificationsSlice.actions;
