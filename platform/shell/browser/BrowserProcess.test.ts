/*
 * Starts two real browsers on one profile folder to check that the later start gets rid of the
 * earlier browser.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { type BrowserSettings, BrowserProcess } from './BrowserProcess';
import { findBrowser } from './findBrowser';

it('starts although a browser of an earlier start has never ended', async () => {
  const profileFolder = join(mkdtempSync(join(tmpdir(), 'browser-')), 'наш профиль');
  const settings: BrowserSettings = {
    program: findBrowser(),
    profileFolder,
    windowClass: 'test',
    display: 'headless',
  };
  const left = await BrowserProcess.start(settings);
  const browser = await BrowserProcess.start(settings);
  // After its second failed try, `start` kills the browser that still holds the profile, hence the
  // signal in the reason.
  expect(await left.ended).toContain('SIGKILL');
  await browser.close();
  rmSync(join(profileFolder, '..'), { recursive: true, force: true, maxRetries: 5 });
});
