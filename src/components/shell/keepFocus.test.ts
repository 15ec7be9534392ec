// @vitest-environment jsdom
import { fireEvent } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { restorePageFocus, keepFocus } from './keepFocus';

it('takes the second half of a double click for no press of what the first one has brought', () => {
  document.body.innerHTML = '<main><button></button></main><main><input></main>';
  // The listeners sit on `document` and `window`, so they outlive this markup. The tests below
  // rely on them without calling `keepFocus` again.
  keepFocus();
  const isTaken = (name: string, detail: number) =>
    fireEvent.mouseDown(document.querySelector(name)!, { detail });
  // `fireEvent` returns false when a handler has called `preventDefault`. The press with `detail`
  // 2 lands in another `main` than the one before it, so it is cancelled.
  expect([isTaken('button', 1), isTaken('input', 2)]).toEqual([true, false]);
  expect([isTaken('input', 1), isTaken('input', 2)]).toEqual([true, true]);
});

it('gives the focus back to no control of a page that comes by itself while the user writes', () => {
  document.body.innerHTML = '<main><button></button></main><main><input></main>';
  const [button, input] = [document.querySelector('button')!, document.querySelector('input')!];
  // jsdom has no layout: without a rectangle, the button would count as hidden.
  button.getClientRects = () => [{}] as unknown as DOMRectList;
  const page = button.parentElement!;
  const focusedAfter = (key: string) => {
    button.focus();
    input.focus();
    // "F6" has more than one character, so it does not count as typing. The single letter does,
    // and for `WRITING_MS` `returnTo` then focuses only the page.
    fireEvent.keyDown(input, { key });
    restorePageFocus(page);
    return document.activeElement;
  };
  expect([focusedAfter('F6'), focusedAfter('а')]).toEqual([button, page]);
});

it.each([
  ['removed', (button: HTMLButtonElement) => button.remove()],
  ['disabled', (button: HTMLButtonElement) => (button.disabled = true)],
])('moves the focus from a %s control to its neighbour, but not to the edge of a panel', async (_, end) => {
  document.body.innerHTML = '<main><button></button><hr role="separator" tabindex="0"><input></main>';
  for (const control of document.querySelectorAll('main > *')) {
    control.getClientRects = () => [{}] as unknown as DOMRectList;
  }
  // jsdom returns false while no element has the focus.
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const button = document.querySelector('button')!;
  button.focus();
  // Without a key press, `focusout` would be ignored, as after a mouse click.
  fireEvent.keyDown(button, { key: 'Enter' });
  // Blurred while still connected, so that `focusout` can record the neighbours before the control
  // goes.
  button.blur();
  end(button);
  // Polled, because the focus moves only after two animation frames.
  await expect.poll(() => document.activeElement?.tagName).toBe('INPUT');
});
