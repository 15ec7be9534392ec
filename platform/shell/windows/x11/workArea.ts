import type { Area } from 'x11';
import { ask, type Desktop, readNumbers } from './desktop';

/** The screen that the pointer is on, without the system's panels. */
export async function workArea(desktop: Desktop): Promise<Area> {
  const { x, root, atoms, screen } = desktop;
  const pointer = await ask<{ rootX: number; rootY: number }>((answer) => x.QueryPointer(root, answer));
  const xinerama = await ask<{ QueryScreens(answer: (e: Error | null, areas: Area[]) => void): void }>(
    (answer) => x.require('xinerama', answer),
  ).catch(() => undefined);
  const screens = xinerama
    ? await ask<Area[]>((answer) => xinerama.QueryScreens(answer)).catch(() => [])
    : [];
  const under = screens.find(
    (area) =>
      pointer.rootX >= area.x &&
      pointer.rootX < area.x + area.width &&
      pointer.rootY >= area.y &&
      pointer.rootY < area.y + area.height,
  );
  const area = under ?? screen;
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
