import { requestMain } from '../store/requests/requestMain';

const dialog = document.querySelector<HTMLDialogElement>('#import')!;

window.quorvex.getFromMain('showImportDialog', () => dialog.showModal());
window.quorvex.getFromMain('showUpgrade', () => {
  document.querySelector<HTMLElement>('#upgrade')!.hidden = false;
});
dialog.addEventListener('close', () => void requestMain('answerProfileImport', dialog.returnValue === 'yes'));

const isFirstStart = await requestMain('isFirstStart').catch(() => false);
await requestMain(isFirstStart ? 'importProfiles' : 'closePreloader');
