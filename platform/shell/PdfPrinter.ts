import { setTimeout as wait } from 'node:timers/promises';
import { BrowserProcess, type BrowserSettings, type NewPage } from './browser/BrowserProcess';
import { BrowserGone } from './browser/ProtocolPipe';
import { answerRequests } from './pages/answerRequests';
import { arrangeForPrinting } from './pages/inPage/arrangeForPrinting';
import { shrinkToPaper } from './pages/inPage/shrinkToPaper';
import { ShellError } from './ShellError';
import type { Printout, Resource, ResourceRequest } from './types';

const OWN_ADDRESS = /^https:\/\/printout\d+\.internal\//;
const A4_INCHES = { paperWidth: 8.27, paperHeight: 11.69 };
/** CSS pixels of an A4 page inside the browser's default margins. */
const PAGE_PIXELS = { width: 717, height: 1045 };
/** The browser stays open this long for further printouts, because its start takes half a second. */
const IDLE_LIMIT_MS = 30_000;
const PRINT_LIMIT_MS = 120_000;
const LOST = 'Подготовка к печати прервалась: возможно, не хватило памяти. Печатайте меньше за один раз';

const escapeText = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

const margin = (text: string): string =>
  `<div style="width: 100%; padding: 0 1cm; font: 9px sans-serif; text-align: center">${escapeText(text)}</div>`;

/** Prints pages to PDF in a separate headless browser, because a browser with windows cannot do that. */
export class PdfPrinter {
  readonly #settings: BrowserSettings;
  readonly #find: (request: ResourceRequest) => Promise<Resource | undefined>;
  #browser: Promise<BrowserProcess> | undefined;
  #lastOpened: Promise<unknown> = Promise.resolve();
  #idleTimer: NodeJS.Timeout | undefined;
  #count = 0;
  /**
   * HTML of the running printouts, by address. Each address is a site of its own, so that the browser
   * renders the printouts in separate processes, in parallel.
   */
  readonly #printouts = new Map<string, string>();

  constructor(settings: BrowserSettings, find: (request: ResourceRequest) => Promise<Resource | undefined>) {
    this.#settings = settings;
    this.#find = find;
  }

  /** Printouts run in parallel, so that a short one does not wait for one with thousands of pages. */
  async print(printout: Printout): Promise<Uint8Array> {
    clearTimeout(this.#idleTimer);
    const pages = [printout.html].flat();
    const address = `https://printout${++this.#count}.internal/`;
    this.#printouts.set(address, pages.length === 1 ? pages[0]! : '<!doctype html>');
    let hasFailed = true;
    try {
      const bytes = await this.#print(address, pages, printout);
      hasFailed = false;
      return bytes;
    } finally {
      this.#printouts.delete(address);
      if (this.#printouts.size === 0) {
        if (hasFailed) await this.close();
        else this.#idleTimer = setTimeout(() => void this.close(), IDLE_LIMIT_MS).unref();
      }
    }
  }

  async close(): Promise<void> {
    clearTimeout(this.#idleTimer);
    const browser = this.#browser;
    this.#browser = undefined;
    this.#lastOpened = Promise.resolve();
    await (await browser?.catch(() => undefined))?.close();
  }

  async #print(address: string, pages: readonly string[], printout: Printout): Promise<Uint8Array> {
    const limit = new AbortController();
    const tooLong = wait(PRINT_LIMIT_MS, undefined, { signal: limit.signal }).then(() => {
      throw new Error(
        'Подготовка к печати заняла больше двух минут и прервана. Печатайте меньше за один раз',
      );
    });
    try {
      // The time limit applies here, too, because a browser that hangs opens no page.
      const { browser, page } = await Promise.race([this.#openPage(), tooLong]);
      // A crashed page never answers, so without `lost` the printout would run into the time limit.
      const lost = new Promise<never>((_, reject) => {
        browser.pipe.on('Inspector.targetCrashed', () => reject(new Error(LOST)), page.session);
      });
      try {
        return await Promise.race([this.#makePdf(browser, page, address, pages, printout), lost, tooLong]);
      } finally {
        browser.pipe.forget(page.session);
        browser.pipe.send('Target.closeTarget', { targetId: page.target }).catch(() => {});
      }
    } catch (error) {
      const isLost =
        error instanceof BrowserGone || (error instanceof ShellError && error.obstacle === 'failing');
      throw isLost ? new Error(LOST) : error;
    } finally {
      limit.abort();
      tooLong.catch(() => {});
    }
  }

  async #openPage(): Promise<{ readonly browser: BrowserProcess; readonly page: NewPage }> {
    const browser = await (this.#browser ??= this.#begin());
    const opened = this.#lastOpened.then(() => browser.openPage('about:blank'));
    this.#lastOpened = opened.catch(() => {});
    return { browser, page: await opened };
  }

  async #makePdf(
    { pipe, ended }: BrowserProcess,
    { session }: NewPage,
    address: string,
    pages: readonly string[],
    { header = '', footer = '' }: Printout,
  ): Promise<Uint8Array> {
    await Promise.all([
      pipe.send('Page.enable', {}, session),
      pipe.send('Emulation.setScriptExecutionDisabled', { value: true }, session),
      pipe.send(
        'Emulation.setDeviceMetricsOverride',
        { ...PAGE_PIXELS, deviceScaleFactor: 1, mobile: false },
        session,
      ),
      // Print styles must apply before `shrinkToPaper` measures widths.
      pipe.send('Emulation.setEmulatedMedia', { media: 'print' }, session),
      pipe.send('Runtime.runIfWaitingForDebugger', {}, session),
    ]);
    const loaded = new Promise<void>((resolve) => pipe.on('Page.loadEventFired', () => resolve(), session));
    await pipe.send('Page.navigate', { url: address }, session);
    await Promise.race([loaded, ended.then(() => Promise.reject(new Error(LOST)))]);
    if (pages.length > 1) {
      const expression = `(${arrangeForPrinting.toString()})(${JSON.stringify(pages)})`;
      await pipe.send('Runtime.evaluate', { expression, awaitPromise: true }, session);
    }
    await pipe.send('Runtime.evaluate', { expression: `(${shrinkToPaper.toString()})()` }, session);
    // PDF viewers show the title of the document. Without one, they would show the internal address.
    const expression = `document.title ||= ${JSON.stringify(header.trim() || '-')}`;
    await pipe.send('Runtime.evaluate', { expression }, session);
    const { data } = await pipe.send(
      'Page.printToPDF',
      {
        ...A4_INCHES,
        displayHeaderFooter: Boolean(header || footer),
        headerTemplate: margin(header),
        footerTemplate: margin(footer),
        transferMode: 'ReturnAsBase64',
      },
      session,
    );
    return new Uint8Array(Buffer.from(data, 'base64'));
  }

  #begin(): Promise<BrowserProcess> {
    const started = this.#start();
    // When this browser ends, a new one may already be in `#browser`, and must stay there.
    const forget = () => void (this.#browser === started && (this.#browser = undefined));
    started.then(({ ended }) => ended).then(forget, forget);
    return started;
  }

  async #start(): Promise<BrowserProcess> {
    const browser = await BrowserProcess.start(this.#settings);
    answerRequests(browser.pipe, {
      mayOpen: ({ request }) => this.#printouts.has(request.url),
      find: async (request) => {
        const html = this.#printouts.get(request.url);
        if (html !== undefined) return { type: 'text/html; charset=utf-8', body: html };
        return OWN_ADDRESS.test(request.url) ? undefined : this.#find(request);
      },
    });
    return browser;
  }
}
