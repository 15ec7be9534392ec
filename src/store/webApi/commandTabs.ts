import { readableNames } from '../../shared/text/readableNames';
import type { ProcessSettings } from '../../types/documents';
import type { ApiQuestion, ApiQuestionKind } from '../../types/webApi';
import type { ClosedTab } from '../deleteTabData';
import type { DocumentList } from '../documents/documentsState';
import type { AttachedFile } from '../mail/messagesState';
import type { AppThunk, RootState } from '../state';
import { routeFamily, tabKey } from '../user/routes';
import { answerCommand, refuseCommand } from './answers';

/** The first words of the tabs in which the user serves a command. Their keys are that of the command. */
const FAMILIES = {
  signAndEncrypt: ['processFileTab', 'processResult'],
  verify: ['reverseProcessTab'],
  importCertificate: ['APIImportCertificate'],
  exportCertificates: ['APIExportCertificate'],
  showCertificate: ['APICertificateInformation'],
  certificateRequest: ['certificateRequest'],
  newLetter: ['message'],
} satisfies { readonly [K in ApiQuestionKind]?: readonly string[] };

export type TabKind = keyof typeof FAMILIES;
type WithCommands = Pick<RootState, 'webApi'>;

const hasTab = (kind: ApiQuestionKind): kind is TabKind => Object.hasOwn(FAMILIES, kind);

/** What the tab of a route was opened for; nothing for the user's own tabs. */
export const selectCommandOfTab = ({ webApi }: WithCommands, route: string) =>
  webApi.questions.find(
    ({ kind, parsedURL }) =>
      parsedURL.key === tabKey(route) && hasTab(kind) && FAMILIES[kind].includes(routeFamily(route)),
  );

export const selectCommand = <K extends TabKind>(
  { webApi }: WithCommands,
  kind: K,
  key: string,
): ApiQuestion<K> | undefined =>
  webApi.questions.find((one) => one.kind === kind && one.parsedURL.key === key) as
    ApiQuestion<K> | undefined;

/**
 * Whether the user has taken files of an order over into a tab or a letter of his own, or is still saving them. A signed document lies beside
 * its signature, and may have been taken over alone.
 */
export function areFilesTakenOver({ documents, messages, webApi }: RootState, key: string): boolean {
  if (documents.savingRoutes.some((route) => tabKey(route) === key)) return true;
  const all = [documents.uploadedForProcessFiles, messages.attachedFiles, messages.heldFiles];
  const others = all
    .flatMap((lists): [string, DocumentList | readonly AttachedFile[]][] => Object.entries(lists))
    .flatMap(([route, files]) => (tabKey(route) === key ? [] : files));
  const elsewhere = new Set(others.map(({ dirname }) => dirname));
  return (webApi.serviceFiles[key] ?? []).some(({ dirname }) => elsewhere.has(dirname));
}

/** Whoever closes the tab of a command does not want it. Letters answer by themselves: one may be on its way. */
export const refuseWithTab =
  ({ route, index }: ClosedTab): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const command = selectCommandOfTab(state, `/${route}/:${index}`);
    if (command?.kind === 'signAndEncrypt' || command?.kind === 'verify') {
      // A run that has begun may still be reading them.
      const areFilesInUse = route === 'processResult' || areFilesTakenOver(state, index);
      dispatch(answerCommand(command, { resultFiles: [], isCanceled: true, areFilesInUse }));
    } else if (command && command.kind !== 'newLetter') dispatch(refuseCommand(command));
  };

/** The web service, or the words for a program on this computer, that has asked for a tab. */
export const selectCallerOfTab = (state: WithCommands, route: string): string | undefined =>
  selectCommandOfTab(state, route)?.parsedURL.hostname.trim();

/** Whether a service waits for the verdict on a signature with the document that it has sent: no other one may be checked. */
export const selectIsDocumentSent = ({ webApi }: WithCommands, route: string, path: string): boolean =>
  (webApi.serviceFiles[tabKey(route)] ?? []).some(
    (file) => file.path === path && Boolean(file.signProps?.[0]?.originalFile),
  );

const LONGEST_ORIGIN = 60;

/** Whose a name is, its end says: a long one loses its beginning. */
const shortened = (origin: string): string =>
  origin.length > LONGEST_ORIGIN ? `…${origin.slice(1 - LONGEST_ORIGIN)}` : origin;

/** The web service that a command with a tab has come from, for a title; nothing for programs on this computer. */
export function selectServiceOfKey({ webApi }: WithCommands, key: string): string | undefined {
  const command = webApi.questions.find(
    ({ kind, parsedURL }) => hasTab(kind) && parsedURL.key === key && !parsedURL.isLocal,
  );
  return command && shortened(readableNames(command.parsedURL.hostname));
}

const NONE: ProcessSettings = {};

/** What a command says about the settings of its sign tab: the user cannot change that. */
export const selectFixedSettings = (state: WithCommands, route: string): ProcessSettings => {
  const command = selectCommandOfTab(state, route);
  return command?.kind === 'signAndEncrypt' ? command.question.processProps : NONE;
};
