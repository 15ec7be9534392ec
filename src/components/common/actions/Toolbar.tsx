import { styled } from '@mui/material/styles';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { MenuAction } from './ActionMenu';
import { ignoreDoubleClick } from './ignoreDoubleClick';
import { MoreActionsMenu } from './MoreActionsMenu';
import { rovingTabIndex } from '../keyboard/rovingTabIndex';
import { TickAll, type TickAllProps } from './TickAll';
import { ToolbarButton } from './ToolbarButton';

interface ToolbarProps {
  /** Adds a check box that ticks the whole list. */
  readonly ticks?: TickAllProps;
  /** The most important action first. If space is short, the last ones move into the menu. */
  readonly actions: readonly MenuAction[];
  /** Actions that are always in the menu. */
  readonly more?: readonly MenuAction[];
  /** Shown at the right end, such as the button that opens the side panel. */
  readonly children?: ReactNode;
}

const MENU_WIDTH = 40;
const ACTIONS = ':scope > button';

const Bar = styled('div')(({ theme: { look } }) => ({
  display: 'flex',
  alignItems: 'center',
  flexShrink: 0,
  height: look.size.toolbar,
  paddingRight: 8,
  // As wide as the check box column of the list, so that the actions begin above its texts.
  '& > .ticks': { display: 'flex', alignItems: 'center', flexShrink: 0, width: 50, paddingLeft: 20 },
  '& > .actions': {
    position: 'relative',
    flex: 1,
    minWidth: 0,
    display: 'flex',
    alignItems: 'center',
    gap: 4,
    overflow: 'clip',
    '& > .hidden': { visibility: 'hidden' },
    '& > .more': { position: 'absolute' },
    '& > *': { flexShrink: 0 },
  },
}));

/** The row of actions above a list. Disabled buttons keep their place. Buttons that do not fit move into the "Ещё" menu. */
export function Toolbar({ ticks, actions, more = [], children }: ToolbarProps) {
  const row = useRef<HTMLDivElement>(null);
  const [fit, setFit] = useState({ count: actions.length, end: 0 });
  const hasMenu = more.length > 0;
  const names = actions.map(({ text }) => text).join('\n');

  useLayoutEffect(() => {
    const measure = (): void => {
      const buttons = [...row.current!.querySelectorAll<HTMLElement>(ACTIONS)];
      const ends = buttons.map((button) => button.offsetLeft + button.offsetWidth);
      const room = row.current!.clientWidth;
      const needsMenu = hasMenu || ends.at(-1)! > room;
      const count = ends.filter((end) => end <= (needsMenu ? room - MENU_WIDTH : room)).length;
      const end = ends[count - 1] ?? 0;
      setFit((before) => (before.count === count && before.end === end ? before : { count, end }));
    };
    const observer = new ResizeObserver(measure);
    observer.observe(row.current!);
    // Buttons change their width when the font has been loaded.
    for (const button of row.current!.querySelectorAll(ACTIONS)) observer.observe(button);
    measure();
    return () => observer.disconnect();
    // An action whose text changes gets a new button element, which must be observed.
  }, [names, hasMenu]);

  const hidden = actions.slice(fit.count);
  // Buttons that do not fit are in the menu. If the list is empty (`ticks.of` is 0) and all of them are disabled, they need no
  // menu.
  const isMenuShown = hasMenu || hidden.some(({ disabled }) => !disabled || ticks?.of !== 0);
  return (
    <Bar ref={rovingTabIndex} role="toolbar" aria-label="Действия">
      {/* Rendered even without a check box, so that the buttons begin above the texts of the list. */}
      <div className="ticks">{ticks && <TickAll {...ticks} />}</div>
      <div className="actions" ref={row} {...ignoreDoubleClick}>
        {actions.map((action, index) => (
          <ToolbarButton key={action.text} {...action} className={index < fit.count ? undefined : 'hidden'} />
        ))}
        {isMenuShown && (
          <div className="more" style={{ left: fit.end + 4 }}>
            <MoreActionsMenu list={[...hidden, ...more]} />
          </div>
        )}
      </div>
      {children}
    </Bar>
  );
}
