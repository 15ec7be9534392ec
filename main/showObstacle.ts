import { ShellError, showMessage } from '../platform/shell';
import { messageOf } from '../src/backend/failure';
import { SIGN } from './shellOptions';

/** What an administrator has to change, by the browser's name for the policy. */
const PERMITS: Partial<Record<string, string>> = {
  RemoteDebuggingAllowed: 'RemoteDebuggingAllowed: true',
  DeveloperToolsAvailability: 'DeveloperToolsAvailability: 0 или 1',
  URLBlocklist: 'URLAllowlist: добавить https://quorvex.internal',
  DefaultJavaScriptSetting: 'JavaScriptAllowedForUrls: добавить https://quorvex.internal',
};

/** What to do about a failure of the system's, by its code. */
const REMEDIES: Partial<Record<string, string>> = {
  ENOSPC: 'На диске нет места. Освободите его и запустите программу снова.',
  EACCES: 'Программе не хватает прав. Проверьте, кому принадлежит папка, и запустите программу снова.',
  EROFS: 'На этот диск нельзя записывать. Устраните причину и запустите программу снова.',
};

/**
 * Says on the screen, without any window of the program's own, what is in the way and what to do: who has clicked on its
 * icon sees no terminal. Settles when the message is shown; it outlives this process.
 */
export async function showObstacle(error: unknown, more = ''): Promise<void> {
  const { title, text } = wordsFor(error);
  console.error(`${title}: ${messageOf(error)}`);
  const whole = [text, more].filter(Boolean).join('\n\n');
  await showMessage({ ...SIGN, title, text: whole, button: 'Закрыть' }).catch((cause: unknown) =>
    console.error(messageOf(cause)),
  );
}

function wordsFor(error: unknown): { readonly title: string; readonly text: string } {
  if (!(error instanceof ShellError)) {
    const remedy = REMEDIES[(error as NodeJS.ErrnoException).code ?? ''];
    const text = [remedy, messageOf(error)].filter(Boolean).join('\n\n');
    return { title: 'Программа не запущена', text };
  }
  switch (error.obstacle) {
    case 'missing':
      return {
        title: 'Не найден браузер, который показывает окно программы',
        text: 'Установите Chromium, Google Chrome или Microsoft Edge и запустите программу снова.',
      };
    case 'forbidden':
      return {
        title: 'Политика организации не даёт браузеру показать окно программы',
        text: `Попросите администратора изменить настройки браузера:\n${PERMITS[error.policy ?? ''] ?? error.policy}`,
      };
    case 'failing':
      return {
        title: 'Браузер, который показывает окно программы, не работает',
        text:
          'Проверьте, есть ли место на диске и свободная память, и запустите программу снова. ' +
          'Если это не помогло, обновите или переустановите браузер.\n\n' +
          error.message,
      };
  }
}
