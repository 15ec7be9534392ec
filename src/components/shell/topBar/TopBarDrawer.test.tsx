// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { useLayoutEffect, useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import { AppTheme } from '../../theme/AppTheme';
import { TopBarDrawer } from './TopBarDrawer';

afterEach(cleanup);

function Panel({ isOpen, close, isOfThisTab }: { isOpen: boolean; close: () => void; isOfThisTab: boolean }) {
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
  const [isOpen, setIsOpen] = useState(true);
  return (
    <AppTheme>
      <Panel isOpen={isOpen} close={() => setIsOpen(false)} isOfThisTab={isOfThisTab} />
    </AppTheme>
  );
}

it.each([true, false])('covers the window only in the tab that it belongs to: %s', (isOfThisTab) => {
  render(<Tab isOfThisTab={isOfThisTab} />);
  expect(screen.queryAllByRole('presentation', { hidden: true }).length > 0).toBe(isOfThisTab);
});
