import type { ApiAnswer, APIParams, ApiQuestion, ApiQuestionKind } from '../../types/webApi';
import { replyToBackendListener } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { webApiActions } from './webApiSlice';

/** The answers that are sent when the user closes a dialog or tab. */
const REFUSALS: { readonly [K in ApiQuestionKind]: ApiAnswer<K> } = {
  localApproval: { approve: false, areAllLocalAPICallsAllowed: false },
  access: { action: false },
  diagnostics: { action: false },
  signAndEncrypt: { resultFiles: [], isCanceled: true },
  verify: { resultFiles: [], isCanceled: true },
  missingFiles: { isCanceled: true },
  importCertificate: { isCanceled: true },
  exportCertificates: { certs: [], isCanceled: true },
  showCertificate: {},
  certificateRequest: { isCanceled: true },
  newLetter: { isCanceled: true },
};

/** Sends the user's answer to the command that waits for it. Does nothing if the question is already answered. */
export const answerCommand =
  <K extends ApiQuestionKind>(question: ApiQuestion<K>, answer: ApiAnswer<K>): AppThunk =>
  (dispatch, getState) => {
    const open = getState().webApi.questions.find((one) => one === question);
    if (!open) return;
    dispatch(webApiActions.removeQuestion(open));
    replyToBackendListener(open.callbackChannel, answer);
  };

export const refuseCommand = (question: APIParams): AppThunk =>
  answerCommand(question, REFUSALS[question.kind]);
