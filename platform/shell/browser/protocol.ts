/** The part of the browser's debugging protocol that the desktop shell uses. */

type None = Record<string, never>;

/**
 * What the browser can attach to; `type` tells a page from a worker, for example.
 */
export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

/**
 * A request that the browser holds back until one of the commands `Fetch.continueRequest`,
 * `Fetch.failRequest` or `Fetch.fulfillRequest` names its `requestId`.
 */
export interface PausedRequest {
  readonly requestId: string;
  readonly request: {
    readonly url: string;
    readonly method: string;
    /**
     * The body in pieces, each in base64. Both the list and the bytes of a piece may be absent, so
     * a reader has to allow for that.
     */
    readonly postDataEntries?: readonly { readonly bytes?: string }[];
  };
  readonly frameId: string;
  readonly resourceType: string;
}

interface RemoteObject {
  /**
   * Refers to an object that stays in the page. It keeps the object from being collected until
   * `Runtime.releaseObject` or the end of its context.
   */
  readonly objectId?: string;
  readonly value?: unknown;
}

/** Parameters and result of each command. */
export interface Commands {
  'Browser.close': [None, None];
  'Browser.setDownloadBehavior': [{ behavior: 'deny'; browserContextId?: string }, None];
  'Browser.getWindowForTarget': [{ targetId: string }, { windowId: number; bounds: Bounds }];
  'Browser.setWindowBounds': [{ windowId: number; bounds: Partial<Bounds> }, None];
  'DOM.getFileInfo': [{ objectId: string }, { path: string }];
  'Emulation.setDeviceMetricsOverride': [
    { width: number; height: number; deviceScaleFactor: 1; mobile: false },
    None,
  ];
  'Emulation.setEmulatedMedia': [{ media?: 'print'; features?: { name: string; value: string }[] }, None];
  'Emulation.setScriptExecutionDisabled': [{ value: boolean }, None];
  'Fetch.enable': [{ patterns: { urlPattern: string }[] }, None];
  'Fetch.continueRequest': [{ requestId: string }, None];
  'Fetch.failRequest': [{ requestId: string; errorReason: 'Aborted' | 'BlockedByClient' }, None];
  'Fetch.fulfillRequest': [
    {
      requestId: string;
      responseCode: number;
      /**
       * A list and not a map, because a header such as Set-Cookie may occur more than once.
       */
      responseHeaders: { name: string; value: string }[];
      /**
       * Base64 also for plain text: "Hi" is sent as "SGk=".
       */
      body: string;
    },
    None,
  ];
  'Input.dispatchKeyEvent': [{ type: 'keyDown' | 'keyUp'; key: string; commands?: string[] }, None];
  'Page.enable': [None, None];
  'Page.addScriptToEvaluateOnNewDocument': [{ source: string }, None];
  'Page.handleJavaScriptDialog': [{ accept: boolean }, None];
  'Page.navigate': [{ url: string }, { errorText?: string }];
  'Page.printToPDF': [
    {
      displayHeaderFooter: boolean;
      headerTemplate: string;
      footerTemplate: string;
      /**
       * Width and height are in inches: A4 is about 8.27 by 11.69.
       */
      paperWidth: number;
      paperHeight: number;
      /**
       * With this value the whole PDF comes as base64 in `data`, and no stream has to be read
       * afterwards.
       */
      transferMode: 'ReturnAsBase64';
    },
    { data: string },
  ];
  'Runtime.enable': [None, None];
  'Runtime.addBinding': [{ name: string }, None];
  'Runtime.evaluate': [
    { expression: string; userGesture?: boolean; awaitPromise?: boolean },
    { result: RemoteObject; exceptionDetails?: { text: string } },
  ];
  'Runtime.setMaxCallStackSizeToCapture': [{ size: number }, None];
  'Runtime.releaseObject': [{ objectId: string }, None];
  'Runtime.runIfWaitingForDebugger': [None, None];
  'Target.closeTarget': [{ targetId: string }, None];
  'Target.createBrowserContext': [None, { browserContextId: string }];
  'Target.createTarget': [{ url: string; browserContextId?: string }, { targetId: string }];
  'Target.setAutoAttach': [{ autoAttach: boolean; waitForDebuggerOnStart: boolean; flatten: true }, None];
}

/**
 * The browser refuses a state other than `normal` together with a position or size.
 * `Browser.setWindowBounds` therefore takes just some of these fields.
 */
export interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

/**
 * Maps each event name to what its listeners receive. `ProtocolPipe` casts the parsed JSON to
 * these types without checking it, so a wrong type here shows up only in a listener.
 */
export interface Events {
  'Fetch.requestPaused': PausedRequest;
  'Inspector.targetCrashed': None;
  'Page.frameRequestedNavigation': {
    readonly frameId: string;
    readonly reason: string;
    readonly url: string;
  };
  'Page.javascriptDialogOpening': { readonly type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' };
  'Page.loadEventFired': { readonly timestamp: number };
  'Runtime.bindingCalled': {
    readonly name: string;
    /**
     * The string that the page passed to the binding; anything with a structure must be encoded by
     * the page and decoded here.
     */
    readonly payload: string;
    /**
     * Matches the `id` in `Runtime.executionContextCreated`, whose `auxData` tells the frame that
     * made the call.
     */
    readonly executionContextId: number;
  };
  'Runtime.executionContextCreated': {
    readonly context: {
      readonly id: number;
      /**
       * True for the context in which the page's own scripts run. A frame can have other, isolated
       * contexts besides it.
       */
      readonly auxData?: { readonly isDefault?: boolean; readonly frameId?: string };
    };
  };
  'Runtime.exceptionThrown': {
    readonly exceptionDetails: {
      readonly text: string;
      readonly exception?: { readonly description?: string };
    };
  };
  'Target.attachedToTarget': {
    /**
     * The value to give `send` and `on` as `session` to reach this target.
     */
    readonly sessionId: string;
    readonly targetInfo: TargetInfo;
    /**
     * If true, the target stands still until `Runtime.runIfWaitingForDebugger` is sent to its
     * session, so what must be in place before its first script has to be sent earlier.
     */
    readonly waitingForDebugger: boolean;
  };
  'Target.detachedFromTarget': { readonly sessionId: string };
}
