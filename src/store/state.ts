import type { ThunkDispatch, UnknownAction } from '@reduxjs/toolkit';
import { useDispatch, useSelector } from 'react-redux';
import type { UserState } from './user/userState';

/**
 * The state of the Redux store. Each slice adds its own key in the file where it is declared:
 * `declare module '../state' { interface RootState { readonly logJournal: JournalState } }`
 */
export interface RootState {
  readonly user: UserState;
}

export type AppDispatch = ThunkDispatch<RootState, undefined, UnknownAction>;
export type AppThunk<Result = void> = (dispatch: AppDispatch, getState: () => RootState) => Result;
/** What a message listener may return: an action or thunk that is then dispatched. */
export type Reaction = UnknownAction | AppThunk<unknown> | undefined;

export const useAppDispatch = useDispatch.withTypes<AppDispatch>();
export const useAppSelector = useSelector.withTypes<RootState>();
