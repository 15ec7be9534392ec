import { callMainApi } from '../channel/workerMessages';
import { tellUser } from './tellUser';

const SILENCE_MS = 5000;

/**
 * Gives the answer of the service at this address. While it keeps silent the user knows whom he is waiting for. `ask` may say
 * that it still goes on: the silence begins only then.
 */
export async function waitForService<T>(
  url: string,
  ask: (goesOn: () => void) => Promise<T>,
  /** The user has done his part, and may be at something else: the window does not come under his hands. */
  { isServed = false } = {},
): Promise<T> {
  let isTold = false;
  const silence = setTimeout(() => {
    isTold = true;
    if (!isServed) callMainApi('utilShowWindow');
    const text = `Сервис ${new URL(url).host} ещё не ответил. Программа продолжит, как только получит ответ`;
    tellUser(text, { title: 'Программа ждёт веб-сервис' });
  }, SILENCE_MS);
  try {
    return await ask(() => {
      if (!isTold) silence.refresh();
    });
  } finally {
    clearTimeout(silence);
  }
}
