import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import type { UserTab } from '../../../store/user/userState';
import { useHiddenSides } from '../../common/useHiddenSides';
import { useShortcuts } from '../../common/keyboard/useShortcuts';
import { theme } from '../../theme/theme';
import { TabChip } from './TabChip';
import { TAB_CONTEXT_MENU_CLOSED, TabMenu } from './TabMenu';
import { useCloseTabs } from './useCloseTabs';

/** Width of two tabs: once the strip scrolls, all tabs have their minimum width. */
const SCROLL_STEP_PX = 2 * theme.look.size.tabWidth;

const Strip = styled('div')({
  display: 'flex',
  alignItems: 'flex-end',
  minWidth: 0,
  overflowX: 'auto',
  scrollbarWidth: 'none',
});

const Arrow = styled(ButtonBase)(({ theme: { look } }) => ({
  flex: 'none',
  width: 28,
  color: look.icon.rest,
  '&:hover': { color: look.icon.hover },
  '&.Mui-disabled': { opacity: 0.4 },
}));

/** The open tabs. The Tab key reaches one of them, the arrow keys reach the others. */
export const TabStrip = () => {
  const dispatch = useAppDispatch();
  const closeTabs = useCloseTabs();
  const tabs = useAppSelector(({ user }) => user.userTabs);
  const current = useAppSelector(({ user }) => user.currentTab);
  const [menu, setMenu] = useState(TAB_CONTEXT_MENU_CLOSED);
  const strip = useRef<HTMLDivElement>(null);
  const hidden = useHiddenSides(strip);
  const hasArrows = hidden.left || hidden.right;
  // Scrolls to the current tab, and again when the arrows appear, because they narrow the strip and may hide part of the tab.
  useEffect(() => {
    strip.current?.children[current]?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [current, tabs.length, hasArrows]);

  const focusCurrent = (): void => {
    strip.current?.querySelector<HTMLElement>('[aria-selected=true]')?.focus();
  };

  const close = (tab: UserTab | undefined): void => {
    if (tab) closeTabs({ routes: [tab.route] });
  };

  /** Shows the tab at `index`. Wraps around at both ends. */
  const select = (index: number): void => {
    dispatch(userActions.setCurrentTab((index + tabs.length) % tabs.length));
  };

  useShortcuts({
    'Ctrl+Tab': () => select(current + 1),
    'Ctrl+Shift+Tab': () => select(Math.max(current, 0) - 1),
    'Ctrl+W': () => close(tabs[current]),
  });

  const onKeyDown = (event: KeyboardEvent, index: number): void => {
    const target = { ArrowLeft: index - 1, ArrowRight: index + 1, Home: 0, End: -1 }[event.key];
    if (target !== undefined) {
      // The page that `select` shows takes the focus, unless its tab already has it. So focus the tab first, and the arrow keys
      // keep moving along the tabs.
      (strip.current?.children[(target + tabs.length) % tabs.length] as HTMLElement).focus();
      select(target);
    } else if (event.key === 'Enter' || event.key === ' ') select(index);
    else if (event.key === 'Delete') close(tabs[index]);
    else return;
    event.preventDefault();
    // Another tab may be current now: focus it once it is rendered.
    requestAnimationFrame(focusCurrent);
  };

  const scroll = (left: number): void => strip.current?.scrollBy({ left, behavior: 'smooth' });

  return (
    <>
      {hasArrows && (
        <Arrow
          disabled={!hidden.left}
          onClick={() => scroll(-SCROLL_STEP_PX)}
          aria-label="Предыдущие вкладки"
          tabIndex={-1}
        >
          <ChevronLeft size={16} strokeWidth={2} />
        </Arrow>
      )}
      <Strip
        ref={strip}
        role="tablist"
        aria-label="Открытые вкладки"
        onWheel={(event) => strip.current?.scrollBy({ left: event.deltaY })}
      >
        {tabs.map((tab, index) => (
          <TabChip
            key={tab.route}
            tab={tab}
            isCurrent={index === current}
            // On the start page no tab is current, so the Tab key reaches the first one.
            isInReach={index === Math.max(current, 0)}
            onSelect={() => dispatch(userActions.setCurrentTab(index))}
            onClose={() => close(tab)}
            onMenu={(event) => {
              event.preventDefault();
              setMenu({ mouseX: event.clientX, mouseY: event.clientY, route: tab.route });
            }}
            onKeyDown={(event) => onKeyDown(event, index)}
          />
        ))}
      </Strip>
      {hasArrows && (
        <Arrow
          disabled={!hidden.right}
          onClick={() => scroll(SCROLL_STEP_PX)}
          aria-label="Следующие вкладки"
          tabIndex={-1}
        >
          <ChevronRight size={16} strokeWidth={2} />
        </Arrow>
      )}
      <TabMenu place={menu} close={() => setMenu(TAB_CONTEXT_MENU_CLOSED)} />
    </>
  );
};
