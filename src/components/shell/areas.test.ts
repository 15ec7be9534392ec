// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';

it('offers no mail in a build without it, where other parts still find that there is no account', async () => {
  vi.stubEnv('VITE_MAIL', 'none');
  // Loaded only after the stub, because `areas.ts` reads `APP_WITH_MAIL` and builds its list once,
  // while the module is evaluated.
  const { areas } = await import('./areas');
  const { joinAreas } = await import('./joinAreas');
  const { menu, panels, findScreen, findService } = joinAreas(areas);
  expect(menu.map(({ label }) => label)).toEqual(['Документы', 'Контакты', 'Сертификаты', 'О программе']);
  expect(panels.some(({ routes }) => routes.includes('mail'))).toBe(false);
  // `findScreen` compares the first word and whether a key follows, so routes with and without a
  // key are both tried.
  for (const route of ['/mail', '/message/:1', '/addMailAccount/:0', '/viewMessage/:1']) {
    expect([findScreen(route), findService(route)]).toEqual([undefined, undefined]);
  }
  // Taken from `areas` itself, since `joinAreas` does not merge slices. `arrayContaining`
  // tolerates the slices of other areas.
  const slices = areas.flatMap((area) => area.slices ?? []).map(({ reducerPath }) => reducerPath);
  expect(slices).toEqual(expect.arrayContaining(['messages', 'mailAccounts']));
  // The main process waits for an answer to `programEnds` before it quits.
  expect(areas.some(({ channels }) => channels?.programEnds)).toBe(true);
});
