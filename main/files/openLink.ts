import { reportEverywhere } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import { type Application, sendToPage } from '../Application';

/** Opens a link with the system's program for it. If that fails, shows the error to the user and throws it. */
export async function openLink({ shell, router }: Application, url: string): Promise<void> {
  try {
    await shell.openLink(url);
  } catch (error) {
    const about = { title: 'Не удалось открыть ссылку', service: SECTION.program };
    throw reportEverywhere(router.pushToPage, error, { functionName: 'openLink', ...about });
  }
}

/**
 * Handles a clicked link, because pages must not navigate. "mailto:" links begin a letter, web links open in the system's
 * browser, and all others are ignored.
 */
export async function followLink(app: Application, url: string): Promise<void> {
  const scheme = URL.canParse(url) ? new URL(url).protocol : '';
  if (scheme === 'mailto:') sendToPage(app, 'mailLink', url);
  else if (scheme === 'http:' || scheme === 'https:') await openLink(app, url).catch(() => {});
  else console.error(`A link of this kind is not opened: ${scheme || 'none'}`);
}
