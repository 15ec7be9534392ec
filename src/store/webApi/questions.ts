import type { ApiQuestion, ApiQuestionKind, APIParams } from '../../types/webApi';
import type { AppThunk, RootState } from '../state';
import { loadTrustedServices } from './allowedServices';
import { refuseCommand } from './answers';
import { webApiActions } from './webApiSlice';

type DialogKind = 'localApproval' | 'access' | 'diagnostics';
const IN_DIALOGS: readonly ApiQuestionKind[] = ['localApproval', 'access', 'diagnostics'];

/** The question that a dialog shows: one at a time, in the order in which they came. */
export const selectAsked = <K extends DialogKind>(
  { webApi }: Pick<RootState, 'webApi'>,
  kind: K,
): ApiQuestion<K> | undefined => {
  const first = webApi.questions.find((one) => IN_DIALOGS.includes(one.kind));
  return first?.kind === kind ? (first as unknown as ApiQuestion<K>) : undefined;
};

/** A command asks the user. */
export const receiveQuestion =
  (question: APIParams): AppThunk =>
  (dispatch) => {
    dispatch(webApiActions.addQuestion(question));
    if (IN_DIALOGS.includes(question.kind)) return;
    // There is no screen for it: nobody is left waiting.
    dispatch(refuseCommand(question));
  };

/** Nobody waits for these answers any more. */
export const endCommand =
  (key: string): AppThunk =>
  (dispatch, getState) => {
    for (const { parsedURL, callbackChannel } of getState().webApi.questions) {
      if (parsedURL.key === key) dispatch(webApiActions.removeQuestion(callbackChannel));
    }
    // It may have had its service allowed.
    void dispatch(loadTrustedServices());
  };
