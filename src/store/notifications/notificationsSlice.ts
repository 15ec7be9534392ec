import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { SyncNotice } from '../../types/syncProgress';
import { progressText } from './progressText';

export interface NotificationsState {
  /** The progress of the synchronisation under way; empty when there is none. */
  currentNotification: string;
  currentNoticeTimestamp?: SyncNotice['timestamp'];
  cachedNotifications: readonly SyncNotice[];
}

declare module '../state' {
  interface RootState {
    readonly notifications: NotificationsState;
  }
}

const initialState: NotificationsState = { currentNotification: '', cachedNotifications: [] };

export const notificationsSlice = createSlice({
  name: 'notificationsSlice',
  reducerPath: 'notifications',
  initialState,
  reducers: {
    addNotification: (state, { payload: { syncStatInfo } }: PayloadAction<SyncNotice>) => {
      if (syncStatInfo) state.currentNotification = progressText(syncStatInfo);
    },
  },
});

export const { addNotification } = notificationsSlice.actions;
