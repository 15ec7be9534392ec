// Runs in gjs, not in Node.js: file dialogs, tray, notifications and file manager of a Linux desktop. One JSON
// message a line: {id, name, params} comes in, {id, result} or {id, error} goes out, and {event, ...}.
// `linux.ts` defines `Gio` and `input` (the lines that come in) before this script runs.
imports.gi.versions.Gtk = '3.0';
// The versions count only if they are set before the next line loads the libraries.
imports.gi.versions.Gdk = '3.0';
const { Gdk, GLib, Gtk } = imports.gi;
const ByteArray = imports.byteArray;

const WATCHER = 'org.kde.StatusNotifierWatcher';
const NOTIFICATIONS = 'org.freedesktop.Notifications';

const output = new Gio.DataOutputStream({ base_stream: new Gio.UnixOutputStream({ fd: 1 }) });
const tell = (message) => output.put_string(`${JSON.stringify(message)}\n`, null);
const gtkText = (text) => GLib.dgettext('gtk30', text);

/**
 * Calls a D-Bus method and waits up to 5000 ms. Resolves with the array of returned values, which
 * is why callers take the first element. An error reply makes `call_finish` throw and so rejects.
 */
const callBus = (name, path, face, method, params, type) =>
  new Promise((resolve, reject) => {
    Gio.DBus.session.call(name, path, face, method, params, type, 0, 5000, null, (bus, answer) => {
      try {
        resolve(bus.call_finish(answer).recursiveUnpack());
      } catch (error) {
        reject(error);
      }
    });
  });

/**
 * GTK compares patterns by case, so each letter becomes a pair: `png` gives `*.[pP][nN][gG]`,
 * which also finds `A.PNG`. The extension `*` stays a pattern for all files.
 */
const anyCase = (extension) =>
  extension === '*'
    ? '*'
    : `*.${[...extension].map((letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`).join('')}`;

function dialog({ kind, title, folder, name, filters }) {
  const { OPEN, SAVE, SELECT_FOLDER } = Gtk.FileChooserAction;
  const action = kind === 'save' ? SAVE : kind === 'folder' ? SELECT_FOLDER : OPEN;
  const chooser = new Gtk.FileChooserDialog({ action, select_multiple: kind === 'files' });
  if (title) chooser.title = title;
  chooser.add_button(gtkText('_Cancel'), Gtk.ResponseType.CANCEL);
  chooser.add_button(gtkText(kind === 'save' ? '_Save' : '_Open'), Gtk.ResponseType.ACCEPT);
  chooser.set_default_response(Gtk.ResponseType.ACCEPT);
  chooser.do_overwrite_confirmation = true;
  if (folder) chooser.set_current_folder(folder);
  if (kind === 'save') chooser.set_current_name(name);
  for (const { name: label, extensions } of filters) {
    const filter = new Gtk.FileFilter();
    filter.set_name(label);
    for (const extension of extensions) filter.add_pattern(anyCase(extension));
    chooser.add_filter(filter);
  }
  // The dialog has no parent window, and would otherwise open behind other windows.
  chooser.set_keep_above(true);
  // Any response other than ACCEPT, such as closing the window, gives an empty list, so cancelling
  // is a result and not an error.
  return new Promise((resolve) => {
    chooser.connect('response', (_, response) => {
      const paths = response === Gtk.ResponseType.ACCEPT ? chooser.get_filenames() : [];
      chooser.destroy();
      resolve(paths);
    });
    chooser.show_all();
    chooser.present_with_time(Gdk.CURRENT_TIME);
  });
}

/**
 * Number of open messages. Together with `isAlone`, which turns true when the input ends, it
 * decides when the main loop may stop.
 */
let messages = 0;
let isAlone = false;

/**
 * Returns while the box is still open, so the caller gets its answer once the message is
 * presented. The box lives on in the main loop until the response.
 */
function message({ appName, icon, title, text, button }) {
  const box = new Gtk.MessageDialog({
    message_type: Gtk.MessageType.ERROR,
    text: title,
    secondary_text: text,
  });
  box.title = appName;
  box.add_button(button, Gtk.ResponseType.CLOSE);
  // Loading a missing icon would throw, and the message would not appear.
  if (GLib.file_test(icon, GLib.FileTest.EXISTS)) box.set_icon_from_file(icon);
  box.set_keep_above(true);
  box.connect('response', () => {
    box.destroy();
    messages -= 1;
    endWhenAlone();
  });
  messages += 1;
  box.present_with_time(Gdk.CURRENT_TIME);
}

/** Ends this script when the program has ended and the user has closed all messages. */
function endWhenAlone() {
  if (isAlone && messages === 0) Gtk.main_quit();
}

/**
 * The current tray: `watch` is the id of the bus watch, `shown` the icon with its `isShown` and
 * `remove`. Undefined without a tray.
 */
let tray;

function trayMenu({ entries }) {
  const menu = new Gtk.Menu();
  for (const { id, label } of entries) {
    const item = new Gtk.MenuItem({ label });
    item.connect('activate', () => tell({ event: 'trayChoice', id }));
    menu.append(item);
  }
  menu.show_all();
  return menu;
}

/** For desktops with indicators, where every click opens the menu. */
function showIndicator(wanted) {
  // Loaded here and not at the top, because the library may be missing. The error then reaches
  // `show` in `setTray`, which falls back on `showStatusIcon`.
  imports.gi.versions.AyatanaAppIndicator3 = '0.1';
  const { Indicator, IndicatorCategory, IndicatorStatus } = imports.gi.AyatanaAppIndicator3;
  const indicator = Indicator.new(
    `tray-${new Date().getTime()}`,
    wanted.icon,
    IndicatorCategory.APPLICATION_STATUS,
  );
  indicator.set_title(wanted.tooltip);
  indicator.set_menu(trayMenu(wanted));
  indicator.set_status(IndicatorStatus.ACTIVE);
  return {
    isShown: async () => {
      const type = new GLib.VariantType('(v)');
      const asked = new GLib.Variant('(ss)', [WATCHER, 'IsStatusNotifierHostRegistered']);
      const face = 'org.freedesktop.DBus.Properties';
      // The reply `(v)` unpacks to an array with one boolean: whether a panel that displays such
      // icons is registered.
      return (await callBus(WATCHER, '/StatusNotifierWatcher', face, 'Get', asked, type))[0];
    },
    remove: () => indicator.set_status(IndicatorStatus.PASSIVE),
  };
}

/** For older trays, where a left click does not open the menu. */
function showStatusIcon(wanted) {
  const icon = Gtk.StatusIcon.new_from_file(wanted.icon);
  icon.set_tooltip_text(wanted.tooltip);
  icon.set_title(wanted.tooltip);
  const menu = trayMenu(wanted);
  icon.connect('activate', () => tell({ event: 'trayClick' }));
  icon.connect('popup-menu', (_, button, time) => menu.popup(null, null, null, button, time));
  return { isShown: async () => icon.is_embedded(), remove: () => icon.set_visible(false) };
}

/** Shows the icon in the kind of tray that the desktop has now, and again when a panel starts later. */
function setTray(wanted) {
  if (tray) {
    // The watch ends first, since its callbacks would otherwise create the old icon again.
    Gio.bus_unwatch_name(tray.watch);
    tray.shown?.remove();
    tray = undefined;
  }
  if (!wanted) return;
  // The callbacks below fill in `shown` later, when the bus has reported. Until then `isTrayShown`
  // answers false.
  const next = { shown: undefined };
  const show = (make) => {
    // When a panel starts or ends, the kind of icon changes. Without this, both kinds could be
    // visible.
    next.shown?.remove();
    try {
      next.shown = make(wanted);
    } catch {
      next.shown = showStatusIcon(wanted);
    }
  };
  // The first callback runs when the watcher is on the bus, the second when it is absent at the
  // start or disappears later.
  next.watch = Gio.bus_watch_name(
    Gio.BusType.SESSION,
    WATCHER,
    Gio.BusNameWatcherFlags.NONE,
    () => show(showIndicator),
    () => show(showStatusIcon),
  );
  tray = next;
}

/**
 * Maps the notification server's ids to those of the caller, because a click reports only the
 * server's id.
 */
const notices = new Map();
/**
 * Undefined until the server has listed its capabilities. Later notifications reuse the stored
 * value.
 */
let canMarkUp;

async function notify({ id, title, text, appName, icon }) {
  const path = '/org/freedesktop/Notifications';
  if (canMarkUp === undefined) {
    Gio.DBus.session.signal_subscribe(
      NOTIFICATIONS,
      NOTIFICATIONS,
      'ActionInvoked',
      path,
      null,
      Gio.DBusSignalFlags.NONE,
      (_bus, _sender, _path, _face, _signal, params) => {
        const notice = notices.get(params.recursiveUnpack()[0]);
        if (notice !== undefined) tell({ event: 'noticeClick', id: notice });
      },
    );
    const type = new GLib.VariantType('(as)');
    const [abilities] = await callBus(NOTIFICATIONS, path, NOTIFICATIONS, 'GetCapabilities', null, type);
    canMarkUp = abilities.includes('body-markup');
  }
  // A server with markup would read `a < b` as the start of a tag, so it gets `a &lt; b`. Other
  // servers would show the escape literally.
  const body = canMarkUp ? GLib.markup_escape_text(text, -1) : text;
  // 0 replaces no earlier notification, `default` is the action of a click on the notification
  // itself, and -1 leaves the duration to the server.
  const asked = new GLib.Variant('(susssasa{sv}i)', [appName, 0, icon, title, body, ['default', ''], {}, -1]);
  const type = new GLib.VariantType('(u)');
  const [shown] = await callBus(NOTIFICATIONS, path, NOTIFICATIONS, 'Notify', asked, type);
  notices.set(shown, id);
}

async function reveal({ path }) {
  const face = 'org.freedesktop.FileManager1';
  const asked = new GLib.Variant('(ass)', [[Gio.File.new_for_path(path).get_uri()], '']);
  await callBus(face, '/org/freedesktop/FileManager1', face, 'ShowItems', asked, null);
}

/**
 * False without a tray, before an icon exists, and when the bus call fails.
 */
const isTrayShown = async () => (await tray?.shown?.isShown().catch(() => false)) ?? false;
const calls = { dialog, message, setTray, isTrayShown, notify, reveal };

/**
 * Awaits the call, so that plain results and promises are answered alike, and both kinds of
 * failure become an `error`. An undefined result disappears in the JSON, leaving just the id.
 */
async function answer(line) {
  const { id, name, params } = JSON.parse(line);
  try {
    tell({ id, result: await calls[name](params) });
  } catch (error) {
    tell({ id, error: error.message });
  }
}

function listen() {
  // Reads asynchronously, because a blocking read would freeze the dialogs and the tray.
  input.read_line_async(0, null, (_, result) => {
    const [line] = input.read_line_finish(result);
    if (line === null) {
      isAlone = true;
      return endWhenAlone();
    }
    // Not awaited, so an open dialog does not hold up later calls. Answers can therefore come in
    // another order, and the id tells them apart.
    answer(ByteArray.toString(line));
    listen();
  });
}

Gtk.init(null);
listen();
Gtk.main();
