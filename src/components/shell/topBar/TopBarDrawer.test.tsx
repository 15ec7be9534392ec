// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { useLayoutEffect, useState } from 'react';
import { expect, it, vi } from 'vitest';
import { AppTheme } from '../../theme/AppTheme';
import { TopBarDrawer } from './TopBarDrawer';

function Panel({ isOpen, close, isOfThisTab }: { isOpen: boolean; close: () => void; isOfThisTab: boolean }) {
  // Has no dependency list, so it runs after each render. It closes a foreign panel before the
  // drawer's deferred opening takes place.
  useLayoutEffect(() => {
    if (!isOfThisTab) close();
  });
  return (
    <TopBarDrawer isOpen={isOpen} close={close} title="Сертификаты">
      Мария
    </TopBarDrawer>
  );
}

function Tab({ isOfThisTab }: { isOfThisTab: boolean }) {
  // Starts open, like a panel that is already open when its tab appears.
  const [isOpen, setIsOpen] = useState(true);
  return (
    <AppTheme>
      <Panel isOpen={isOpen} close={() => setIsOpen(false)} isOfThisTab={isOfThisTab} />
    </AppTheme>
  );
}

it.each([true, false])('covers the window only in the tab that it belongs to: %s', (isOfThisTab) => {
  render(<Tab isOfThisTab={isOfThisTab} />);
  // `hidden: true` also finds a leftover layer that is invisible to the user but still covers the
  // window.
  expect(screen.queryAllByRole('presentation', { hidden: true }).length > 0).toBe(isOfThisTab);
});

it('makes way for a click beside it, but not for a second one on what has opened it', () => {
  const sign = vi.fn();
  function Page() {
    const [isOpen, setIsOpen] = useState(false);
    return (
      <AppTheme>
        <button onClick={() => setIsOpen(true)}>Сертификаты</button>
        <button onClick={sign}>Подписать</button>
        <p role="alert">
          Не удалось <button>Позже</button>
        </p>
        <TopBarDrawer isOpen={isOpen} close={() => setIsOpen(false)} title="Сертификаты">
          Мария
        </TopBarDrawer>
      </AppTheme>
    );
  }
  render(<Page />);
  // A panel that slides out is still in the document but inert, so it counts as closed.
  const isOpen = () => document.querySelector('.MuiDrawer-paper:not([inert])') !== null;
  const press = (name: string, detail = 1): void => {
    // The drawer's title has the same text as the button, and `getByText` fails on two matches.
    const button = screen.getByText(name, { ignore: 'h1, h2' });
    // `fireEvent` does not move the focus. A browser would, unless the mousedown was cancelled, in
    // which case `fireEvent` returns false.
    if (fireEvent.mouseDown(button, { detail })) button.focus();
    fireEvent.click(button, { detail });
  };
  press('Сертификаты');
  // `detail` 2 marks the second click of a double click, which must not close the panel.
  press('Сертификаты', 2);
  expect(isOpen()).toBe(true);
  press('Подписать');
  // One click both closes the panel and reaches the button beside it.
  expect([isOpen(), sign.mock.calls.length]).toEqual([false, 1]);
  press('Сертификаты');
  // A separate click with `detail` 1, unlike the double click above, closes the panel.
  press('Сертификаты');
  expect(isOpen()).toBe(false);
  press('Сертификаты');
  press('Позже');
  expect(isOpen()).toBe(true);
  // A click on the notice itself opens the list of events.
  press('Не удалось');
  expect(isOpen()).toBe(false);
});
