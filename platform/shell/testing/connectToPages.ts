import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright-core';

const LIMIT_MS = 60_000;

/** Connects Playwright to the windows of a program whose shell is in test mode. */
export async function connectToPages(dataFolder: string): Promise<Browser> {
  const file = join(dataFolder, 'browser', 'DevToolsActivePort');
  const limit = Date.now() + LIMIT_MS;
  let port: string | undefined;
  // The browser creates the file a moment before it writes the port into it.
  while (!port) {
    if (Date.now() > limit) throw new Error(`no browser in test mode on ${dataFolder}`);
    await wait(50);
    port = existsSync(file) ? readFileSync(file, 'utf8').split('\n')[0] : undefined;
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  for (const context of browser.contexts()) {
    context.setDefaultTimeout(LIMIT_MS);
    // Without a listener, Playwright accepts all dialogs, also the question whether a window may close.
    context.on('dialog', () => {});
  }
  return browser;
}

/** Returns the window that shows a page such as "index.html", once it has loaded. */
export async function findPage(browser: Browser, name: string): Promise<Page> {
  const limit = Date.now() + LIMIT_MS;
  while (Date.now() < limit) {
    const pages = browser.contexts().flatMap((context) => context.pages());
    const found = pages.find((page) => new URL(page.url()).pathname === `/${name}`);
    if (found) {
      await found.waitForLoadState();
      return found;
    }
    await wait(50);
  }
  throw new Error(`no window shows ${name}`);
}
