/*
 * Checks when the window is shown, put back or left alone around commands, using a fake window
 * that remembers its place as one word. Each test starts commands with `begin`, lets the user act
 * in between, ends the commands and then compares that word.
 */
import { expect, it } from 'vitest';
import { CommandWindow } from './CommandWindow';

/** Creates a hidden window. `begin` starts a command, and returns a function that ends it. */
function aHiddenWindow() {
  let seen = 'hidden';
  const become = (state: string) => () => Promise.resolve(void (seen = state));
  const window = {
    show: become('shown'),
    minimize: become('minimized'),
    putAway: become('hidden'),
    state: () =>
      Promise.resolve({
        isVisible: seen !== 'hidden',
        isMinimized: seen === 'minimized',
        isMaximized: false,
      }),
  };
  const commands = new CommandWindow(() => window);
  const begin = async (isFirstStart = false) => {
    let end = (): void => {};
    const done = commands.run(isFirstStart, () => new Promise((resolve) => (end = resolve)));
    // `run` calls the command only after awaiting the earlier place of the window. Until then
    // `end` is still the empty function, and calling it would leave `done` pending for good.
    await new Promise(setImmediate);
    await window.show();
    return (isWellDone: boolean) => {
      // As in a real command, `putBack` comes before the end, because `run` decides about
      // restoring when the command has finished.
      if (isWellDone) commands.putBack();
      end();
      return done;
    };
  };
  return { window, commands, begin, seen: () => seen };
}

it('puts the window back after the last command, to where it was before the first', async () => {
  const { window, begin, seen } = aHiddenWindow();
  const [first, second] = [await begin(), await begin()];
  // One of two commands is still running, so nothing is restored yet. The second brings both
  // counters to 0, and the window returns to the place noted before the first.
  await first(true);
  expect(seen()).toBe('shown');
  await second(true);
  expect(seen()).toBe('hidden');
  await window.minimize();
  await (
    await begin()
  )(true);
  expect(seen()).toBe('minimized');
});

it('leaves the window where a command has failed, or the user has asked for it meanwhile', async () => {
  const { window, commands, begin, seen } = aHiddenWindow();
  const [failing, good] = [await begin(), await begin()];
  // The failing command never calls `putBack`, so `open` goes from 2 to 1 only, and the window
  // stays up although nothing runs any more.
  await failing(false);
  await good(true);
  expect(seen()).toBe('shown');

  await window.putAway();
  const ofFirstStart = await begin(true);
  // A first start would end with a hidden window, but `show` replaces the remembered place with a
  // visible one.
  await commands.show();
  await ofFirstStart(true);
  expect(seen()).toBe('shown');
});

it('leaves the window closed when the user closes it while a command runs', async () => {
  const { window, commands, begin, seen } = aHiddenWindow();
  await window.minimize();
  const end = await begin();
  // Without this call the window would return to the minimized place noted at the start, not stay
  // hidden.
  commands.close();
  await window.putAway();
  await end(true);
  expect(seen()).toBe('hidden');
});

it('comes up for whoever has closed it, also where that has only minimized it', async () => {
  const { window, commands, seen } = aHiddenWindow();
  await commands.showClosed();
  expect(seen()).toBe('shown');
  await window.minimize();
  await commands.showClosed();
  expect(seen(), 'minimized by its user').toBe('minimized');
  commands.close();
  await commands.showClosed();
  expect(seen()).toBe('shown');
});
