import { callMainApi } from '../channel/workerMessages';
import { atMostFor } from '../sideBySide';
import { tellUser } from './tellUser';

const SILENCE_MS = 5000;

/** Gives the answer of the service at this address. While it keeps silent the user knows whom he is waiting for. */
export async function waitForService<T extends object>(url: string, answer: Promise<T>): Promise<T> {
  if (!(await atMostFor(SILENCE_MS, answer))) {
    callMainApi('utilShowWindow');
    const text = `Сервис ${new URL(url).host} ещё не ответил. Программа продолжит, как только получит ответ`;
    tellUser(text, { title: 'Программа ждёт веб-сервис' });
  }
  return answer;
}
