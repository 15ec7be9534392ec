/*
 * Describes the documents area to the shell as one object: its state slices, screens, menu entry,
 * panel, message channels, placeholders and hooks for the start and for closed tabs. The code here
 * mostly wires up parts that are implemented elsewhere. Its own logic is the loading of data:
 * `start` reloads the local documents and reads the signing profiles, and the `profilesImported`
 * channel reads the profiles again and then reports back to the main process.
 */
import { Archive, FileLock, Files, FileText, MousePointerClick } from 'lucide-react';
import { reloadLocalDocuments } from '../../store/documents/archive';
import { documentsSlice } from '../../store/documents/documentsSlice';
import { openFilesFromSystem } from '../../store/documents/openTabs';
import { removeTabFolder } from '../../store/documents/removeTabFolder';
import { selectRunProgress } from '../../store/documents/run/selectRunProgress';
import { selectOutcome } from '../../store/documents/verify/selectOutcome';
import { requestMain } from '../../store/requests/requestMain';
import { readSignProfiles } from '../../store/signProfiles/signProfileRequests';
import { signProfilesSlice } from '../../store/signProfiles/signProfilesSlice';
import type { AppThunk } from '../../store/state';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';
import { documentTargets } from './add/documentTargets';
import { certificateOwners } from './certificateOwners';
import { KeepTempFolders } from './KeepTempFolders';

/**
 * Shared by `start` and the import channel, so that both readings go through the same
 * `withFailureNotice` wrapper with the same route.
 */
const readProfiles = () => withFailureNotice('/documents', (dispatch) => dispatch(readSignProfiles()));

/**
 * Starts both loads without waiting for either, so they may finish in any order and the thunk
 * returns before the data is there.
 */
const start = (): AppThunk => (dispatch) => {
  void dispatch(reloadLocalDocuments());
  void dispatch(readProfiles());
};

/**
 * The keys under `placeholders` are the names that views pass to `EmptyTabPlaceholder` as `tab`,
 * for example `signInfo` in the signature report and `documents` in the results screen. Rename
 * them together with those uses.
 */
const documents: Area = {
  slices: [documentsSlice, signProfilesSlice],
  screens: [
    {
      path: '/documents',
      title: 'Документы',
      Component: lazyPart('DocumentsScreen'),
      isSection: true,
      hasDrawer: true,
      search: {},
    },
    {
      path: '/processFileTab/:index',
      title: 'Подпись и шифрование',
      Component: lazyPart('SignAndEncryptScreen'),
    },
    {
      path: '/processResult/:index',
      title: 'Результат подписи',
      Component: lazyPart('ProcessingResultScreen'),
      progress: selectRunProgress,
    },
    {
      path: '/reverseProcessTab/:index',
      title: 'Проверка и расшифрование',
      Component: lazyPart('VerifyScreen'),
      outcome: selectOutcome,
    },
  ],
  menu: [{ label: 'Документы', route: '/documents', icon: Files, order: 20 }],
  panels: [
    {
      routes: ['processFileTab', 'reverseProcessTab', 'message', 'messageDraft'],
      order: 35,
      Component: lazyPart('AddDocumentsPanel'),
    },
  ],
  channels: {
    filesOpened: openFilesFromSystem,
    profilesImported: () => async (dispatch) => {
      // Awaited, because the message below announces that the profiles have been read. Without the
      // wait it could be sent while the old ones are still in the store.
      await dispatch(readProfiles());
      await requestMain('profilesAreRead');
    },
  },
  placeholders: {
    documents: { icon: FileText, text: 'Здесь пока нет документов' },
    documentsArchive: { icon: Archive, text: 'В Архиве пока нет документов' },
    documentInfo: { icon: MousePointerClick, text: 'Выберите документ, чтобы увидеть его данные' },
    signInfo: { icon: FileText, text: 'У документа нет подписи' },
    processFileTab: {
      icon: FileText,
      text: 'Добавьте файлы, которые нужно подписать или зашифровать',
      needsProvider: true,
    },
    reverseProcessTab: {
      icon: FileLock,
      text: 'Добавьте файлы, которые нужно проверить или расшифровать',
      needsProvider: true,
    },
  },
  service: {
    name: 'Документы',
    routes: [
      'documents',
      'signProfileSettings',
      'processFileTab',
      'processResult',
      'reverseProcessTab',
      'reverseProcessResult',
    ],
  },
  certificateOwners,
  documentTargets,
  dialogs: [KeepTempFolders],
  onTabClosed: removeTabFolder,
  start,
};
export default documents;
