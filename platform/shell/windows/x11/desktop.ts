import x11, { type Area, type XClient, type XDisplay, type XEvent } from 'x11';

const ATOMS = [
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_FRAME_EXTENTS',
  '_NET_WM_PID',
  '_NET_WM_STATE',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_USER_TIME',
  '_NET_WORKAREA',
  'WM_CHANGE_STATE',
] as const;
type Atoms = Record<(typeof ATOMS)[number], number>;
/** Atoms up to this number are the same on all servers (X11 protocol, "Predefined Atoms"). */
const LAST_FIXED_ATOM = 68;

export const promisifyRequest = <T>(
  request: (answer: (error: Error | null, result: T) => void) => void,
): Promise<T> =>
  new Promise((resolve, reject) =>
    request((error, result) => {
      if (error) reject(error);
      else resolve(result);
    }),
  );

export interface Desktop {
  readonly x: XClient;
  readonly root: number;
  readonly atoms: Atoms;
  readonly screen: Area;
  /** Screen pixels per CSS pixel. A guess until the first page reports the actual value. */
  scale: number;
}

/** Rejects when the display cannot be reached. */
export async function openDesktop(name: string): Promise<Desktop> {
  const display = await promisifyRequest<XDisplay>((answer) => x11.createClient({ display: name }, answer));
  const x = display.client;
  // Ignores errors of requests about windows that have just closed. A request with an answer rejects by itself.
  x.on('error', () => {});
  // The library keeps atoms from one connection to the next, but a restarted server numbers them differently.
  x.atoms = Object.fromEntries(Object.entries(x.atoms).filter(([, number]) => number <= LAST_FIXED_ATOM));
  const screen = display.screen[0];
  if (!screen) throw new Error(`display ${name} has no screen`);
  const ids = await Promise.all(
    ATOMS.map((atom) => promisifyRequest<number>((answer) => x.InternAtom(false, atom, answer))),
  );
  const desktop: Desktop = {
    x,
    root: screen.root,
    atoms: Object.fromEntries(ATOMS.map((atom, index) => [atom, ids[index]])) as Atoms,
    screen: { x: 0, y: 0, width: screen.pixel_width, height: screen.pixel_height },
    scale: 1,
  };
  desktop.scale = await guessScale(desktop);
  return desktop;
}

/** Computes the scale as the browser does, from the resolution for texts in the server's resources. */
async function guessScale({ x, root }: Desktop): Promise<number> {
  const { RESOURCE_MANAGER = 0 } = x.atoms;
  const { data } = await promisifyRequest<{ data: Buffer }>((answer) =>
    x.GetProperty(0, root, RESOURCE_MANAGER, 0, 0, 10_000, answer),
  );
  const [, dpi = '96'] = /^Xft\.dpi:\s*(\d+)/m.exec(data.toString('latin1')) ?? [];
  return (Number(dpi) / 96) * Number(process.env.GDK_SCALE ?? 1) || 1;
}

export async function readNumbers({ x }: Desktop, window: number, property: number): Promise<number[]> {
  const { data } = await promisifyRequest<{ data: Buffer }>((answer) =>
    x.GetProperty(0, window, property, 0, 0, 64, answer),
  );
  return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
}

/** Resolves with the first event for which `fits` is true, or with undefined after `limit` milliseconds. */
export function nextEvent(
  x: XClient,
  fits: (event: XEvent) => boolean,
  limit: number,
): Promise<XEvent | undefined> {
  return new Promise((resolve) => {
    const end = (event?: XEvent): void => {
      clearTimeout(timer);
      x.off('event', listener);
      resolve(event);
    };
    const listener = (event: XEvent): void => {
      if (fits(event)) end(event);
    };
    const timer = setTimeout(end, limit);
    x.on('event', listener);
  });
}
