import type { ApiQuestion, ApiQuestionKind, APIParams } from '../../types/webApi';
import { answerImport } from '../certificates/importCertificate';
import type { AppThunk, RootState } from '../state';
import { tabKey } from '../user/routes';
import { userActions } from '../user/userSlice';
import type { UserTab } from '../user/userState';
import { loadTrustedServices } from './allowedServices';
import {
  openCertificateExportTabFromRequest,
  openCertificateImportTabFromRequest,
  openCertificateInfoTabFromRequest,
  openCertificateRequestTabFromRequest,
} from './certificateCommands';
import { selectCommandOfTab } from './commandTabs';
import { openSignAndEncryptTabFromRequest, openVerifyTabFromRequest } from './documentCommands';
import { openNewMessageTabFromRequest } from './letterCommands';
import { webApiActions } from './webApiSlice';

type DialogKind = 'localApproval' | 'access' | 'diagnostics' | 'missingFiles';
const IN_DIALOGS: readonly ApiQuestionKind[] = ['localApproval', 'access', 'diagnostics', 'missingFiles'];

/** Returns the question that the dialog for `kind` shows. Only one dialog is open at a time, for the oldest question. */
export const selectDialogQuestion = <K extends DialogKind>(
  { webApi }: Pick<RootState, 'webApi'>,
  kind: K,
): ApiQuestion<K> | undefined => {
  const first = webApi.questions.find((one) => IN_DIALOGS.includes(one.kind));
  return first?.kind === kind ? (first as unknown as ApiQuestion<K>) : undefined;
};

/** Shows the question of a command in a dialog or a new tab. */
export const receiveQuestion =
  (question: APIParams): AppThunk =>
  (dispatch) => {
    dispatch(webApiActions.addQuestion(question));
    // Reload the services: the one that sent this command may be new, and its tab shows whether the connection is secure.
    if (!IN_DIALOGS.includes(question.kind)) void dispatch(loadTrustedServices());
    switch (question.kind) {
      case 'localApproval':
      case 'access':
      case 'diagnostics':
      case 'missingFiles':
        return;
      case 'signAndEncrypt':
        dispatch(openSignAndEncryptTabFromRequest(question));
        return;
      case 'verify':
        dispatch(openVerifyTabFromRequest(question));
        return;
      case 'importCertificate':
        dispatch(openCertificateImportTabFromRequest(question));
        return;
      case 'exportCertificates':
        dispatch(openCertificateExportTabFromRequest(question));
        return;
      case 'showCertificate':
        dispatch(openCertificateInfoTabFromRequest(question));
        return;
      case 'certificateRequest':
        dispatch(openCertificateRequestTabFromRequest(question));
        return;
      case 'newLetter':
        void dispatch(openNewMessageTabFromRequest(question));
        return;
    }
  };

/** Brings the tab of a command to the front, with the user's input, when its link is clicked again. */
export const showCommand =
  (key: string): AppThunk =>
  (dispatch, getState) => {
    const { user, webApi } = getState();
    const isOf = ({ route }: UserTab) => selectCommandOfTab({ webApi }, route)?.parsedURL.key === key;
    const tab = user.userTabs.find(isOf);
    if (tab) dispatch(userActions.createNewTab({ ...tab, isUnasked: true }));
  };

/** Removes the questions of a command that has ended, and closes its tabs. A letter that it has requested stays open. */
export const endCommand =
  (key: string): AppThunk =>
  (dispatch, getState) => {
    const { certificate, user, webApi } = getState();
    const tabs = user.userTabs.filter(({ route }) => {
      const command = selectCommandOfTab({ webApi }, route);
      return command && command.kind !== 'newLetter';
    });
    for (const question of webApi.questions) {
      if (question.parsedURL.key === key) dispatch(webApiActions.removeQuestion(question));
    }
    for (const { route } of tabs) {
      if (tabKey(route) !== key) continue;
      // A dialog in this tab may still ask where to import the certificate of the command, or whether to trust it. Cancel it.
      if (certificate.importQuestion?.route === route) answerImport();
      dispatch(userActions.closeTab(route));
    }
    // The user may have allowed the service for this command, so reload the list of services.
    void dispatch(loadTrustedServices());
  };
