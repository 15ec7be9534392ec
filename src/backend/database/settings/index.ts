export { addFirstStart, checkFirstStart } from './firstStart';
export { checksMailServerCertificate, getGlobalOption, setGlobalOption } from './globalOptions';
export { changeJournalSettings, getJournalSettings } from './journalSettings';
export { arePasswordsLost } from './arePasswordsLost';
export { saveImportedProfiles } from './signProfiles';
export {
  certificateByTrustedService,
  getPropByNameTrastedService,
  getTrustedService,
  removeTrustedService,
  saveTrustedService,
} from './trustedServices';
export { noteUndelivered, takeUndelivered } from './undelivered';
export { forgetUnfinishedLetter, getUnfinishedLetters, noteUnfinishedLetter } from './unfinishedLetters';
