/*
 * Runs a gjs script that owns two names on the session bus given by the environment. It prints
 * each name as a JSON string once it is owned, so a reader knows after two lines that both
 * services are ready. The main loop keeps it running until it is killed.
 */
import { spawn } from 'node:child_process';

/**
 * Every notification gets the id 7. The click signal carries the same id and follows 100 ms later,
 * which gives the reply time to reach the caller first.
 */
const FAKE_DESKTOP = `
const { Gio, GLib } = imports.gi;
const serve = (name, path, methods, answers) => {
  const face = Gio.DBusExportedObject.wrapJSObject('<node><interface name="' + name + '">' + methods + '</interface></node>', answers);
  face.export(Gio.DBus.session, path);
  Gio.bus_own_name(Gio.BusType.SESSION, name, 0, null, () => print('"' + name + '"'), null);
  return face;
};
const arg = (type, way = 'in') => '<arg type="' + type + '" direction="' + way + '"/>';
serve('org.freedesktop.FileManager1', '/org/freedesktop/FileManager1',
  '<method name="ShowItems">' + arg('as') + arg('s') + '</method>', { ShowItems: (items) => print(JSON.stringify(items)) });
const notices = serve('org.freedesktop.Notifications', '/org/freedesktop/Notifications',
  '<method name="GetCapabilities">' + arg('as', 'out') + '</method><signal name="ActionInvoked"><arg type="u"/><arg type="s"/></signal>' +
  '<method name="Notify">' + ['s','u','s','s','s','as','a{sv}','i'].map((type) => arg(type)).join('') + arg('u', 'out') + '</method>',
  { GetCapabilities: () => ['body-markup'], Notify: (app, _id, _icon, title, body) => {
    print(JSON.stringify([app, title, body]));
    GLib.timeout_add(0, 100, () => notices.emit_signal('ActionInvoked', new GLib.Variant('(us)', [7, 'default'])));
    return 7;
  } });
new GLib.MainLoop(null, false).run();`;

/**
 * Starts a replacement for the desktop's notifications and file manager. It prints each call as a
 * line of JSON, and clicks every notification.
 */
export const startFakeDesktop = (env: NodeJS.ProcessEnv) => spawn('gjs', ['-c', FAKE_DESKTOP], { env });
