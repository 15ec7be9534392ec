import type { ThunkDispatch, UnknownAction } from '@reduxjs/toolkit';
import { useDispatch, useSelector } from 'react-redux';
import type { UserState } from './user/userState';

/**
 * The state of the whole interface. The slice of an area adds its key where it is declared:
 * `declare module '../state' { interface RootState { readonly logJournal: JournalState } }`
 */
export interface RootState {
  readonly user: UserState;
}

export type AppDispatch = ThunkDispatch<RootState, undefined, UnknownAction>;
export type AppThunk<Result = void> = (dispatch: AppDispatch, getState: () => RootState) => Result;
/** What a listener may answer a message with: an action, or work that dispatches its own. */
export type Reaction = UnknownAction | AppThunk<unknown> | undefined;

export const useAppDispatch = useDispatch.withTypes<AppDispatch>();
export const useAppSelector = useSelector.withTypes<RootState>();
