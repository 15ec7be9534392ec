import { readableNames } from '../../shared/text/readableNames';
import type { ProcessSettings } from '../../types/documents';
import type { ApiQuestion, ApiQuestionKind } from '../../types/webApi';
import type { ClosedTab } from '../deleteTabData';
import type { DocumentList } from '../documents/documentsState';
import type { AttachedFile } from '../mail/messagesState';
import type { AppThunk, RootState } from '../state';
import { routeFamily, tabKey } from '../user/routes';
import { answerCommand, refuseCommand } from './answers';

/** The screens that each kind of command opens, as first parts of their routes. The key of the tab is the key of the command. */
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

/** Returns the command that a tab was opened for. Undefined if the user has opened the tab. */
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
 * Whether files of a command are still being saved, or are in use in another tab or letter. Compares folders instead of paths,
 * because the user may have added only the document that is beside a signature.
 */
export function areFilesInUseElsewhere({ documents, messages, webApi }: RootState, key: string): boolean {
  if (documents.savingRoutes.some((route) => tabKey(route) === key)) return true;
  const all = [documents.uploadedForProcessFiles, messages.attachedFiles, messages.heldFiles];
  const others = all
    .flatMap((lists): [string, DocumentList | readonly AttachedFile[]][] => Object.entries(lists))
    .flatMap(([route, files]) => (tabKey(route) === key ? [] : files));
  const elsewhere = new Set(others.map(({ dirname }) => dirname));
  return (webApi.serviceFiles[key] ?? []).some(({ dirname }) => elsewhere.has(dirname));
}

/**
 * Cancels a command when the user closes its tab. Letters are left out: they may still be being sent, and `answerWithLetter`
 * answers when that is known.
 */
export const cancelCommandOfClosedTab =
  ({ route, index }: ClosedTab): AppThunk =>
  (dispatch, getState) => {
    const state = getState();
    const command = selectCommandOfTab(state, `/${route}/:${index}`);
    if (command?.kind === 'signAndEncrypt' || command?.kind === 'verify') {
      // A run that has started may still read the files, so their folder must not be deleted yet.
      const areFilesInUse = route === 'processResult' || areFilesInUseElsewhere(state, index);
      dispatch(answerCommand(command, { resultFiles: [], isCanceled: true, areFilesInUse }));
    } else if (command && command.kind !== 'newLetter') dispatch(refuseCommand(command));
  };

/** Origin of the web service that has opened a tab, or "Локальный вызов" for a program on this computer. */
export const selectCallerOfTab = (state: WithCommands, route: string): string | undefined =>
  selectCommandOfTab(state, route)?.parsedURL.hostname.trim();

/**
 * Whether the web service has sent the signed document together with its signature. Then the user must not choose another
 * document for the check.
 */
export const hasServiceSentDocument = ({ webApi }: WithCommands, route: string, path: string): boolean =>
  (webApi.serviceFiles[tabKey(route)] ?? []).some(
    (file) => file.path === path && Boolean(file.signProps?.[0]?.originalFile),
  );

const LONGEST_ORIGIN = 60;

/** Shortens a long origin at its start, because its end shows who owns the domain. */
const shortened = (origin: string): string =>
  origin.length > LONGEST_ORIGIN ? `…${origin.slice(1 - LONGEST_ORIGIN)}` : origin;

/**
 * Origin of the web service whose command has opened a tab, for the title of the tab. Undefined for programs on this computer.
 */
export function selectServiceOfCommand({ webApi }: WithCommands, key: string): string | undefined {
  const command = webApi.questions.find(
    ({ kind, parsedURL }) => hasTab(kind) && parsedURL.key === key && !parsedURL.isLocal,
  );
  return command && shortened(readableNames(command.parsedURL.hostname));
}

const NONE: ProcessSettings = {};

/** Settings of a sign tab that its command specifies and the user cannot change. */
export const selectFixedSettings = (state: WithCommands, route: string): ProcessSettings => {
  const command = selectCommandOfTab(state, route);
  return command?.kind === 'signAndEncrypt' ? command.question.processProps : NONE;
};
