import { styled } from '@mui/material/styles';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import type { MenuAction } from './ActionMenu';
import { ignoreDoubleClick } from './ignoreDoubleClick';
import { MoreActionsMenu } from './MoreActionsMenu';
import { rovingTabIndex } from '../keyboard/rovingTabIndex';
import { TickAll, type TickAllProps } from './TickAll';
import { ToolbarButton } from './ToolbarButton';

interface ToolbarProps {
  /** The box that ticks the whole list. */
  readonly ticks?: TickAllProps;
  /** In order of their weight: what does not fit goes into the menu from the end. */
  readonly actions: readonly MenuAction[];
  /** Stands in the menu always. */
  readonly more?: readonly MenuAction[];
  /** At the right end, such as the switch of the side panel. */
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
  // The actions begin above the texts of the list.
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

/** The row of actions above a list. Buttons that cannot be used stay in place; those without room move to "Ещё". */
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
    // Texts change their width when the font has come, or when an action gets another name.
    for (const button of row.current!.querySelectorAll(ACTIONS)) observer.observe(button);
    measure();
    return () => observer.disconnect();
    // An action with another name has another button.
  }, [names, hasMenu]);

  const hidden = actions.slice(fit.count);
  // An empty list has no use for a menu in which nothing can be chosen.
  const isMenuShown = hasMenu || hidden.some(({ disabled }) => !disabled || ticks?.of !== 0);
  return (
    <Bar ref={rovingTabIndex} role="toolbar" aria-label="Действия">
      {/* Without a box, too, the buttons stand above the texts. */}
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
