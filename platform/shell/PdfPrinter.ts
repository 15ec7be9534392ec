import { BrowserProcess, type BrowserSettings } from './browser/BrowserProcess';
import { answerRequests } from './pages/answerRequests';
import { showEach } from './pages/inPage/showEach';
import { shrinkToPaper } from './pages/inPage/shrinkToPaper';
import type { Printout, Resource, ResourceRequest } from './types';

const ADDRESS = 'https://printout.internal/';
const A4_INCHES = { paperWidth: 8.27, paperHeight: 11.69 };
/** What the browser's usual margins leave of it. */
const PAGE_PIXELS = { width: 717, height: 1045 };
/** A printout is often followed by the next one; the browser for it takes half a second to start. */
const IDLE_LIMIT_MS = 30_000;

const escapeText = (text: string): string =>
  text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);

const margin = (text: string): string =>
  `<div style="width: 100%; padding: 0 1cm; font: 9px sans-serif; text-align: center">${escapeText(text)}</div>`;

/** Makes PDF files of pages, in an unseen browser: one with windows cannot. */
export class PdfPrinter {
  readonly #settings: BrowserSettings;
  readonly #find: (request: ResourceRequest) => Promise<Resource | undefined>;
  #browser: Promise<BrowserProcess> | undefined;
  #last: Promise<unknown> = Promise.resolve();
  #idleTimer: NodeJS.Timeout | undefined;
  #html = '';

  constructor(settings: BrowserSettings, find: (request: ResourceRequest) => Promise<Resource | undefined>) {
    this.#settings = settings;
    this.#find = find;
  }

  /** One after another. */
  print(printout: Printout): Promise<Uint8Array> {
    const printed = this.#last.then(() => this.#print(printout));
    this.#last = printed.catch(() => {});
    return printed;
  }

  async close(): Promise<void> {
    clearTimeout(this.#idleTimer);
    const browser = this.#browser;
    this.#browser = undefined;
    await (await browser?.catch(() => undefined))?.close();
  }

  async #print({ html, header = '', footer = '' }: Printout): Promise<Uint8Array> {
    clearTimeout(this.#idleTimer);
    this.#browser ??= this.#start();
    const pages = [html].flat();
    this.#html = pages.length === 1 ? pages[0]! : '<!doctype html>';
    try {
      const browser = await this.#browser;
      const { pipe } = browser;
      const { session, target } = await browser.openPage('about:blank');
      await Promise.all([
        pipe.send('Page.enable', {}, session),
        pipe.send('Emulation.setScriptExecutionDisabled', { value: true }, session),
        pipe.send(
          'Emulation.setDeviceMetricsOverride',
          { ...PAGE_PIXELS, deviceScaleFactor: 1, mobile: false },
          session,
        ),
        pipe.send('Runtime.runIfWaitingForDebugger', {}, session),
      ]);
      const loaded = new Promise<void>((resolve) => pipe.on('Page.loadEventFired', () => resolve(), session));
      await pipe.send('Page.navigate', { url: ADDRESS }, session);
      await Promise.race([loaded, browser.ended.then((reason) => Promise.reject(new Error(reason)))]);
      if (pages.length > 1) {
        const expression = `(${showEach.toString()})(${JSON.stringify(pages)})`;
        await pipe.send('Runtime.evaluate', { expression, awaitPromise: true }, session);
      }
      await pipe.send('Runtime.evaluate', { expression: `(${shrinkToPaper.toString()})()` }, session);
      // Programs that show the file head their window with this; otherwise it would be the page's address.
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
      pipe.forget(session);
      await pipe.send('Target.closeTarget', { targetId: target });
      return new Uint8Array(Buffer.from(data, 'base64'));
    } catch (error) {
      await this.close();
      throw error;
    } finally {
      this.#idleTimer = setTimeout(() => void this.close(), IDLE_LIMIT_MS).unref();
    }
  }

  async #start(): Promise<BrowserProcess> {
    const browser = await BrowserProcess.start(this.#settings);
    answerRequests(browser.pipe, {
      mayOpen: ({ request }) => request.url === ADDRESS,
      find: async (request) => {
        if (request.url === ADDRESS) return { type: 'text/html; charset=utf-8', body: this.#html };
        return request.url.startsWith(ADDRESS) ? undefined : this.#find(request);
      },
    });
    return browser;
  }
}
