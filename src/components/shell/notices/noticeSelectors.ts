import { createSelector } from '@reduxjs/toolkit';
import type { RootState } from '../../../store/state';
import type { NoticePlace } from '../../../store/user/errors';
import { selectErrorRoute } from '../../../store/user/selectors';
import type { ListedNotice } from '../../../store/user/userState';

const NONE: readonly ListedNotice[] = [];

/** Returns the notices of a tab, or for "global" those of the whole program. */
export const selectNotices = ({ user }: RootState, place: NoticePlace): readonly ListedNotice[] =>
  (place === 'global' ? user.globalErrors : user.errors[place]) ?? NONE;

export const countNew = (notices: readonly ListedNotice[]): number =>
  notices.filter(({ viewed }) => !viewed).length;

export interface PopUp {
  readonly place: NoticePlace;
  readonly notice: ListedNotice;
}

/**
 * The newest unseen notice. A failure comes before a success, and a notice of the current tab before one of the whole program.
 */
export const selectPopUp = createSelector(
  [
    selectErrorRoute,
    (state: RootState) => selectNotices(state, selectErrorRoute(state)),
    (state: RootState) => selectNotices(state, 'global'),
    ({ user }: RootState) => user.popUpIsViewed,
  ],
  (route, ofTab, ofProgram, isViewed): PopUp | undefined => {
    const places = [
      { place: route, notices: ofTab },
      { place: 'global', notices: ofProgram },
    ];
    const popUps = places.flatMap(({ place, notices }): PopUp[] => {
      const notice = isViewed[place] === false && notices.find(({ viewed }) => !viewed);
      return notice ? [{ place, notice }] : [];
    });
    return popUps.find(({ notice }) => !notice.isDone) ?? popUps[0];
  },
);
