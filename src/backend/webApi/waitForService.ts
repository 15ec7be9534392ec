import { callMainApi } from '../channel/workerMessages';
import { atMostFor } from '../sideBySide';
import { tellUser } from './tellUser';

const SILENCE_MS = 5000;

/** Gives the answer of the service at this address. While it keeps silent the user knows whom he is waiting for. */
export async function waitForService<T extends object>(url: string, answer: Promise<T>): Promise<T> {
  if (!(await atMostFor(SILENCE_MS, answer))) {
    callMainApi('utilShowWindow');
    const text = `Сервис ${new URL(url).host} молчит. Программа продолжит, как только он ответит`;
    tellUser(text, { title: 'Веб-сервис пока не отвечает' });
  }
  return answer;
}
