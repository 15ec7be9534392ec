import type { Area } from 'x11';
import { promisifyRequest, type Desktop, readNumbers } from './desktop';

/** Returns the area of each monitor, or that of the whole screen if the server does not list monitors. */
async function monitors({ x, screen }: Desktop): Promise<readonly Area[]> {
  const xinerama = await promisifyRequest<{
    QueryScreens(answer: (e: Error | null, areas: Area[]) => void): void;
  }>((answer) => x.require('xinerama', answer)).catch(() => undefined);
  const areas = xinerama
    ? await promisifyRequest<Area[]>((answer) => xinerama.QueryScreens(answer)).catch(() => [])
    : [];
  return areas.length > 0 ? areas : [screen];
}

const holds = (area: Area, x: number, y: number): boolean =>
  x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height;

/** Whether all corners of the window are on a monitor, not necessarily the same one. */
export async function isInView(desktop: Desktop, window: Area): Promise<boolean> {
  const areas = await monitors(desktop);
  const right = window.x + window.width - 1;
  const bottom = window.y + window.height - 1;
  return [window.x, right].every((x) =>
    [window.y, bottom].every((y) => areas.some((area) => holds(area, x, y))),
  );
}

/** Returns the area of the monitor with the pointer, without the system's panels. */
export async function workArea(desktop: Desktop): Promise<Area> {
  const { x, root, atoms, screen } = desktop;
  const pointer = await promisifyRequest<{ rootX: number; rootY: number }>((answer) =>
    x.QueryPointer(root, answer),
  );
  const areas = await monitors(desktop);
  const area = areas.find((one) => holds(one, pointer.rootX, pointer.rootY)) ?? screen;
  const [left = 0, top = 0, workWidth = screen.width, workHeight = screen.height] = await readNumbers(
    desktop,
    root,
    atoms._NET_WORKAREA,
  );
  const from = { x: Math.max(area.x, left), y: Math.max(area.y, top) };
  const to = {
    x: Math.min(area.x + area.width, left + workWidth),
    y: Math.min(area.y + area.height, top + workHeight),
  };
  return { ...from, width: to.x - from.x, height: to.y - from.y };
}
