import { reportEverywhere } from '../src/backend/report';
import type { Application } from './Application';
import { URL_SCHEME } from './commandLine';
import { callLocalApi } from './handOver';

/** With the system's program for it. When there is none, the user is told, and the caller too. */
export async function openLink({ shell, router }: Application, url: string): Promise<void> {
  try {
    await shell.openLink(url);
  } catch (error) {
    const about = { title: 'Не удалось открыть ссылку', service: 'Кворвекс ГОСТ' };
    throw reportEverywhere(router.pushToPage, error, { functionName: 'openLink', ...about });
  }
}

/** A page never leads away. Mail links open the composer, web links the system's browser, all others nothing. */
export async function followLink(app: Application, url: string): Promise<void> {
  const scheme = URL.canParse(url) ? new URL(url).protocol : '';
  if (scheme === 'mailto:') await callLocalApi(app, `${URL_SCHEME}://sendMail/${url}`, true);
  else if (scheme === 'http:' || scheme === 'https:') await openLink(app, url).catch(() => {});
  else console.error(`A link of this kind is not opened: ${scheme || 'none'}`);
}
