/*
 * Turns the names in the message types into lists that exist at run time, and builds two rules
 * from them: one for messages to the main process, one for messages to the page. The tables are
 * objects rather than arrays because `satisfies` can then compare their keys with the types in
 * both directions; the value `true` carries no information. A request counts twice, by its own
 * name on the way in and by the stem of its reply on the way back.
 */
import type { NameRule } from '../../platform/shell';
import { COMMON_PUSH, replyName, WORKER_CALL, workerReplyName } from '../../src/types/messages';
import type { PageChannels, PageRequests } from '../../src/types/messages';

/** Every request that a page may send. A name that the message map lacks, or has besides, does not compile. */
const PAGE_REQUESTS = {
  pageReady: true,
  closeWindow: true,
  minimizeWindow: true,
  toggleMaximizeWindow: true,
  isWindowMaximized: true,
  revealInFolder: true,
  getOsType: true,
  allowAllLocalCalls: true,
  openLink: true,
  removeTempSubfolder: true,
  keepTempFolders: true,
  quit: true,
  writeJournalInformation: true,
  getTrustedServices: true,
  removeTrustedService: true,
  saveTrustedService: true,
  getJournalFileInfo: true,
  changeJournalSettings: true,
  readJournal: true,
  readJournalPart: true,
  chooseJournalArchive: true,
  saveJournalEntries: true,
  getSystemInformation: true,
  saveSystemInformation: true,
  sendAppRating: true,
  isFirstStart: true,
  importProfiles: true,
  answerProfileImport: true,
  closePreloader: true,
  dbQuery: true,
  getDataPaths: true,
  exportCertificate: true,
  getStatusExportablePrivateKey: true,
  importCertificate: true,
  viewCertificate: true,
  requestCertificateFromFile: true,
  privateKeyContainerTest: true,
  exportCRL: true,
  removeCRL: true,
  convertCertificate: true,
  getContainerNameByCertificate: true,
  getRequestPath: true,
  exportRequest: true,
  getUserCertificateTemplate: true,
  openDialogForTemplateFile: true,
  removeUserCertificateTemplate: true,
  openDialogForXmlFile: true,
  getLocalAddressBooks: true,
  getAddressBookChildGroups: true,
  createNewAddressBook: true,
  editAddressBook: true,
  deleteLocalAddressBook: true,
  createNewContactsGroup: true,
  editContactsGroup: true,
  deleteContactsGroup: true,
  getChildGroups: true,
  getChildContacts: true,
  putContactIntoGroup: true,
  getRecentContacts: true,
  getSignProps: true,
  getDetachedSignPropsForFile: true,
  openPath: true,
  selectFilesInDialog: true,
  showOpenDialogSelectPath: true,
  getFilePath: true,
  showSaveDialog: true,
  saveAs: true,
  saveUploadFile: true,
  copyFiles: true,
  readPicture: true,
  getMCHDFileProps: true,
  saveFile: true,
  saveFileInTmp: true,
  addInlineAttachmentForMessage: true,
  getInlineAttachesFromDB: true,
  getInlneAttachPath: true,
  showMessageContextMenu: true,
  printDocument: true,
  printMailSign: true,
  printMail: true,
} satisfies Record<keyof PageRequests, true>;

/** Channels of one call each end in "::" and a suffix; their stem is what the map holds before it. */
type FixedName<K> = K extends `${string}::${string}` ? never : K;
/**
 * A key like `processFile::${string}` gives `processFile`, and a key without "::" gives `never`,
 * which disappears from the union. `FixedName` does the reverse, so the two tables below share out
 * the channels between them.
 */
type StemOf<K> = K extends `${infer Stem}::${string}` ? Stem : never;

/**
 * These names enter `toPage` unchanged.
 */
const PAGE_CHANNELS = {
  quitQuestion: true,
  showImportDialog: true,
  showUpgrade: true,
  filesOpened: true,
  commandOver: true,
  certificatesChanged: true,
} satisfies Record<FixedName<keyof PageChannels>, true>;

/**
 * One entry covers all calls of its channel, whatever their suffix. The keys are written without
 * "::", which `toPage` appends.
 */
const PAGE_CHANNEL_STEMS = {
  processFile: true,
  reverseProcessFile: true,
} satisfies Record<StemOf<keyof PageChannels>, true>;

/**
 * `WORKER_CALL` is added by hand, because the table lists only the keys of `PageRequests`.
 */
export const toMain: NameRule = { names: [...Object.keys(PAGE_REQUESTS), WORKER_CALL] };

/**
 * The stems of replies come from the same helpers that name the replies, called with blanks for
 * the parts that vary, so the naming scheme is not repeated here. A new entry in `PAGE_REQUESTS`
 * gets its reply stem without a further change.
 */
export const toPage: NameRule = {
  names: [...Object.keys(PAGE_CHANNELS), COMMON_PUSH],
  stems: [
    ...Object.keys(PAGE_REQUESTS).map((name) => replyName(name, '')),
    ...Object.keys(PAGE_CHANNEL_STEMS).map((stem) => `${stem}::`),
    workerReplyName('', ''),
  ],
};
