import type { ShellWindow } from '../../platform/shell';
import { failure } from '../../src/backend/failure';
import { reportEverywhere } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { Application } from '../Application';
import { pageAnswerer } from '../handlers';
import { handleWindowClose } from '../webCommands/handleWindowClose';
import { followLink } from '../files/openLink';
import { quitApp } from '../quit/quitApp';
import type { Windows } from './openPages';

/** Connects the windows to the application. Requests that their pages have already sent are answered now. */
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
    // Show the main window even if the user has closed the preloader.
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
    void reportReload(app);
  });
  window.on('keyBlocked', ({ key }) => console.log(`${key} is pressed: Shortcut Disabled`));
  window.on('closeRequested', () => handleWindowClose(app));
  window.on('closed', () => {
    app.mainWindow = undefined;
    app.onPageDone?.(true);
    if (!app.isQuitting) void quitApp(app, true);
  });
}

/** After a crash of the page, makes the worker stop the batches that the old page has started, and tells the user. */
async function reportReload({ router }: Application): Promise<void> {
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
