import { invokeBackend } from '../store/requests/invokeBackend';
import { requestMain } from '../store/requests/requestMain';

const dialog = document.querySelector<HTMLDialogElement>('#quit')!;
const log = document.querySelector('#log')!;

window.quorvex.getFromMain('quitQuestion', () => dialog.showModal());
dialog.addEventListener('close', () => void (dialog.returnValue === 'quit' && requestMain('quit', true)));
document.querySelector('#close')!.addEventListener('click', () => void requestMain('closeWindow'));
window.quorvex.getFromMain('filesOpened', (data) => {
  const line = document.createElement('li');
  line.textContent = JSON.stringify(data);
  log.append(line);
});
await requestMain('pageReady');
document.querySelector('#documents')!.textContent = await invokeBackend('getDocumentsDirectory');
