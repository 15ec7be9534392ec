// Runs in osascript, not in Node.js: file dialogs, tray and notifications of macOS.
// One JSON message a line: {id, name, params} comes in, {id, result} or {id, error} goes out, and {event, ...}.
ObjC.import('Cocoa');
const app = Application.currentApplication();
// Needed for the choosers, alerts and notifications that are called on `app` below.
app.includeStandardAdditions = true;

const output = $.NSFileHandle.fileHandleWithStandardOutput;
const input = $.NSFileHandle.fileHandleWithStandardInput;
const toData = (text) => $(text).dataUsingEncoding($.NSUTF8StringEncoding);
const tell = (message) => output.writeData(toData(`${JSON.stringify(message)}\n`));

function dialog({ kind, title, folder, name, filters }) {
  const options = {};
  if (title) options.withPrompt = title;
  if (folder) options.defaultLocation = Path(folder);
  // The chooser takes a single list of types, so all filters are merged. If one of them contains
  // `*`, or there are none, every file can be chosen.
  const extensions = filters.flatMap((filter) => filter.extensions);
  if (kind !== 'folder' && extensions.length > 0 && !extensions.includes('*')) options.ofType = extensions;
  try {
    app.activate();
    if (kind === 'folder') return [String(app.chooseFolder(options))];
    if (kind === 'save') {
      delete options.ofType;
      return [String(app.chooseFileName({ ...options, defaultName: name }))];
    }
    const chosen = app.chooseFile({ ...options, multipleSelectionsAllowed: kind === 'files' });
    // `chooseFile` returns one path or an array of them, and `concat` turns both into an array.
    return [].concat(chosen).map(String);
  } catch (error) {
    // -128: the user has cancelled.
    if (error.errorNumber === -128) return [];
    throw error;
  }
}

/**
 * Entries of the current menu. A menu item carries its index here as `tag`, from which `choose:`
 * finds the id.
 */
let entries = [];
ObjC.registerSubclass({
  name: 'TrayTarget',
  methods: {
    'choose:': {
      types: ['void', ['id']],
      implementation: (item) => tell({ event: 'trayChoice', id: entries[item.tag].id }),
    },
  },
});
const target = $.TrayTarget.alloc.init;
let tray;

function setTray(wanted) {
  // The old icon goes first, so a new call replaces it and `null` just removes it.
  if (tray) $.NSStatusBar.systemStatusBar.removeStatusItem(tray);
  tray = undefined;
  if (!wanted) return;
  entries = wanted.entries;
  tray = $.NSStatusBar.systemStatusBar.statusItemWithLength($.NSVariableStatusItemLength);
  const image = $.NSImage.alloc.initWithContentsOfFile(wanted.icon);
  image.size = $.NSMakeSize(18, 18);
  // The system uses only the shape of a template image and colours it to suit the menu bar.
  image.template = true;
  tray.button.image = image;
  tray.button.toolTip = wanted.tooltip;
  const menu = $.NSMenu.alloc.init;
  entries.forEach(({ label }, index) => {
    const item = $.NSMenuItem.alloc.initWithTitleActionKeyEquivalent(label, 'choose:', '');
    item.target = target;
    item.tag = index;
    menu.addItem(item);
  });
  tray.menu = menu;
}

/** Answers first, because the alert blocks this script until the user closes it. */
function message({ title, text, button }, id) {
  // When the alert is closed, `answer` sends the same id a second time. `HelperProcess` has
  // dropped the call by then and ignores it.
  tell({ id });
  app.activate();
  app.displayAlert(title, { message: text, as: 'critical', buttons: [button] });
}

/**
 * `void` discards the return value, so the answer holds just the id.
 */
const notify = ({ title, text }) => void app.displayNotification(text, { withTitle: title });
const calls = { dialog, message, setTray, isTrayShown: () => tray !== undefined, notify };

/**
 * The functions here work synchronously, so nothing is awaited. Only `message` uses the second
 * argument.
 */
function answer(line) {
  const { id, name, params } = JSON.parse(line);
  try {
    tell({ id, result: calls[name](params, id) });
  } catch (error) {
    tell({ id, error: String(error.message ?? error) });
  }
}

/**
 * Start of a line whose end has not arrived. If a chunk ends in `{"id":2`, this part waits here
 * and is put before the next chunk.
 */
let rest = '';
ObjC.registerSubclass({
  name: 'InputReader',
  methods: {
    'read:': {
      types: ['void', ['id']],
      implementation: () => {
        const data = input.availableData;
        // The program has ended.
        if (data.length === 0) return $.NSApp.terminate($());
        const text = $.NSString.alloc.initWithDataEncoding(data, $.NSUTF8StringEncoding).js;
        const lines = (rest + text).split('\n');
        rest = lines.pop();
        lines.forEach(answer);
        // Each request yields one notification, so it has to be repeated after every read. Naming
        // a method without arguments already calls it in this bridge.
        void input.waitForDataInBackgroundAndNotify;
      },
    },
  },
});
const reader = $.InputReader.alloc.init;
$.NSNotificationCenter.defaultCenter.addObserverSelectorNameObject(
  reader,
  'read:',
  $.NSFileHandleDataAvailableNotification,
  input,
);
void input.waitForDataInBackgroundAndNotify;
// As an accessory, the script can show windows and a tray icon but has no icon in the Dock.
$.NSApplication.sharedApplication.setActivationPolicy($.NSApplicationActivationPolicyAccessory);
// Runs the event loop, which delivers input and menu clicks, until `terminate`.
void $.NSApp.run;
