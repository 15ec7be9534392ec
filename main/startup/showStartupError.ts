import { ShellError, showMessage } from '../../platform/shell';
import { messageOf } from '../../src/backend/failure';
import { causeInWords } from '../../src/shared/text/causeInWords';
import { APP_IDENTITY } from '../shellOptions';

/**
 * The change that an administrator has to make, by the name of the browser policy that blocks the program. See
 * docs/browser-policies.md.
 */
const POLICY_REMEDIES: Partial<Record<string, string>> = {
  RemoteDebuggingAllowed: 'RemoteDebuggingAllowed: true',
  DeveloperToolsAvailability: 'DeveloperToolsAvailability: 0 или 1',
  URLBlocklist: 'URLAllowlist: добавить https://quorvex.internal',
  DefaultJavaScriptSetting: 'JavaScriptAllowedForUrls: добавить https://quorvex.internal',
};

const REMEDIES: Partial<Record<string, string>> = {
  ENOSPC: 'На диске нет места. Освободите его и запустите программу снова.',
  EACCES: 'Программе не хватает прав. Проверьте, кому принадлежит папка, и запустите программу снова.',
  ENOENT: 'Подключите диск с папкой данных и запустите программу снова.',
  EROFS: 'На этот диск нельзя записывать. Устраните причину и запустите программу снова.',
};

interface Words {
  readonly title: string;
  readonly advice?: string;
  /** The original error message, for technical support. */
  readonly reason?: string;
}

/**
 * Shows in a dialog of the system why the program cannot run and what to do, because users who clicked its icon see no terminal.
 * The dialog stays open after this process has ended. On Windows, this resolves only when the user has closed it.
 */
export async function showStartupError(error: unknown, outlook?: string): Promise<void> {
  const { title, advice, reason } = wordsFor(error);
  console.error([`${title}: ${messageOf(error)}`, advice].filter(Boolean).join('\n'));
  const text = [advice, outlook, reason].filter(Boolean).join('\n\n');
  await showMessage({ ...APP_IDENTITY, title, text, button: 'Закрыть' }).catch((cause: unknown) =>
    console.error(messageOf(cause)),
  );
}

function wordsFor(error: unknown): Words {
  // Only the first line, because the output of a crashed browser may fill the screen.
  const reason = messageOf(error).split('\n', 1)[0];
  if (!(error instanceof ShellError)) {
    const { code } = error as NodeJS.ErrnoException;
    const advice = code && (REMEDIES[code] ?? causeInWords({ title: '', text: reason }));
    return { title: 'Программа не запущена', advice, reason };
  }
  switch (error.obstacle) {
    case 'missing':
      return {
        title: 'Не найден браузер, который показывает окно программы',
        advice: 'Установите Chromium, Google Chrome или Microsoft Edge и запустите программу снова.',
      };
    case 'forbidden':
      return {
        title: 'Политика организации не даёт браузеру показать окно программы',
        advice: `Попросите администратора изменить настройки браузера:\n${POLICY_REMEDIES[error.policy ?? ''] ?? error.policy}`,
      };
    case 'failing':
      return {
        title: 'Браузер, который показывает окно программы, не работает',
        advice:
          'Проверьте, есть ли место на диске и свободная память, и запустите программу снова. ' +
          'Если это не помогло, обновите или переустановите браузер.',
        reason,
      };
  }
}
