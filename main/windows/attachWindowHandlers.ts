import type { ShellWindow } from '../../platform/shell';
import { failure } from '../../src/backend/failure';
import { reportEverywhere } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { Application } from '../Application';
import { pageAnswerer } from '../handlers';
import { leaveWindow } from '../webCommands/leaveWindow';
import { followLink } from '../files/openLink';
import { quitApp } from '../quit/quitApp';
import type { Windows } from './openPages';

/** From now on the application answers its windows, also what they have asked before. */
export function attachWindowHandlers(app: Application, { preloader, main }: Windows): void {
  takeMainWindow(app, main);
  takePreloader(app, preloader);
  const answer = pageAnswerer(app);
  for (const window of [preloader, main]) {
    window.on('message', ({ name, data }) => answer(window, name, data));
    window.on('link', ({ url }) => void followLink(app, url));
  }
}

function takePreloader(app: Application, window: ShellWindow): void {
  app.preloader = window;
  window.on('closed', () => {
    app.preloader = undefined;
    // Whatever became of the preloader, the main window appears.
    if (!app.isQuitting) void app.mainWindow?.show();
  });
}

function takeMainWindow(app: Application, window: ShellWindow): void {
  app.mainWindow = window;
  window.on('lost', ({ reason }) => {
    console.error(`The page was lost and is loaded anew: ${reason}`);
    app.starts.close();
    app.hasChanges = false;
    app.onPageDone?.(true);
    void tellNewPage(app);
  });
  window.on('keyBlocked', ({ key }) => console.log(`${key} is pressed: Shortcut Disabled`));
  window.on('closeRequested', () => leaveWindow(app));
  window.on('closed', () => {
    app.mainWindow = undefined;
    app.onPageDone?.(true);
    if (!app.isQuitting) void quitApp(app, true);
  });
}

/** What the user was at is gone with the page. The new one says so as soon as it can. */
async function tellNewPage({ router }: Application): Promise<void> {
  const answer = await router.callBackendApiFromMain('pageIsNew', undefined);
  const title = 'Окно программы открыто заново после сбоя';
  const record = failure({
    title: answer?.result ? `${title}. Обработка файлов остановлена` : title,
    ...(answer?.result && { text: 'Что было готово, перечислено в журнале событий' }),
    service: SECTION.program,
    operation: 'Системная операция',
  });
  reportEverywhere(router.pushToPage, record, {});
}
