import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type CSSProperties, type MouseEvent, type ReactNode, useContext } from 'react';
import { getDeclination } from '../../../shared/text/format';
import { AppTooltip } from '../text/AppTooltip';
import { EllipsisText } from '../text/EllipsisText';
import { DrawerIsOpen } from './SectionDrawer';

interface SideBarListItemProps {
  readonly clickAction: (event: MouseEvent<HTMLElement>) => void;
  readonly title: string;
  readonly icon: ReactNode;
  readonly selected?: boolean;
  /** Letters in the folder. */
  readonly count?: number;
  readonly unread?: number;
  /** There is room for texts; as the drawer around says when left out. */
  readonly open?: boolean;
  readonly disabled?: boolean;
  /** Takes the number's place under the pointer. */
  readonly clearIcon?: ReactNode;
  /** The tooltip says `extraTitle` in place of the title. */
  readonly showTooltip?: boolean;
  readonly extraTitle?: string;
  readonly onCountClick?: (event: MouseEvent<HTMLElement>) => void;
  readonly tooltipDelay?: number;
  /** In grey at the end of its line. */
  readonly note?: ReactNode;
  /** How many entries it stands in. */
  readonly level?: number;
  /** Whether the entries inside it are shown; nothing when there are none. */
  readonly isExpanded?: boolean;
  readonly onToggle?: () => void;
}

/** " (3/21 письма)": unread of all; empty where letters are not counted. */
function countSuffix(count: number | undefined, unread = 0): string {
  if (count === undefined) return '';
  const word = getDeclination(
    count,
    unread > 0 ? ['письма', 'писем', 'писем'] : ['письмо', 'письма', 'писем'],
  );
  return ` (${unread > 0 ? `${unread}/` : ''}${count} ${word})`;
}

const LEVEL_PX = 18;

/** The tooltip stands beyond what follows the name. */
const BEYOND_ICON = {
  popper: { modifiers: [{ name: 'offset', options: { offset: [0, 36] } }] },
};

const Row = styled('div')(({ theme: { look, palette, typography } }) => ({
  position: 'relative',
  display: 'flex',
  alignItems: 'center',
  margin: '0 12px 2px',
  height: look.size.drawerRow,
  borderRadius: look.radius.small,
  color: palette.text.primary,
  '&:hover': { backgroundColor: look.surface.progressFill },
  '&.selected': { backgroundColor: look.surface.paper, color: palette.primary.main },
  '& > .entry': {
    ...typography.body2,
    flex: 1,
    minWidth: 0,
    height: '100%',
    gap: 14,
    paddingLeft: `calc(14px + var(--level, 0) * ${LEVEL_PX}px)`,
    // The longest names just fit.
    letterSpacing: 0,
    justifyContent: 'flex-start',
    borderRadius: 'inherit',
    '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
    '&.Mui-disabled': { opacity: 0.4 },
  },
  '& svg': { flexShrink: 0 },
  '&:not(.selected) .entry > svg': { color: look.icon.rest },
  '&.selected .title': { fontWeight: 500 },
  '& .note': {
    ...typography.caption,
    display: 'flex',
    alignItems: 'center',
    gap: 6,
    flexShrink: 0,
    marginLeft: 'auto',
    paddingRight: 12,
    color: palette.text.secondary,
  },
  '& .unread': {
    ...typography.caption,
    minWidth: 32,
    height: '100%',
    paddingRight: 12,
    border: 0,
    background: 'none',
    textAlign: 'right',
    color: palette.text.secondary,
    cursor: 'pointer',
  },
  '& .expander': {
    position: 'absolute',
    left: `calc(var(--level, 0) * ${LEVEL_PX}px)`,
    width: 14,
    height: '100%',
    padding: 0,
    border: 0,
    background: 'none',
    color: look.icon.rest,
    cursor: 'pointer',
    '&:hover': { color: look.icon.hover },
  },
  '& .clear': { display: 'none', paddingRight: 8 },
  '&:hover, &:focus-within, &:has([aria-pressed=true])': {
    '& .clear': { display: 'flex' },
    '& .clear + .unread': { display: 'none' },
  },
}));

/** One entry of the list at the left of a screen: a folder, a category, an address book. */
export function SideBarListItem({
  clickAction,
  title,
  icon,
  selected,
  count,
  unread = 0,
  open: isOpenHere,
  disabled,
  clearIcon,
  showTooltip,
  extraTitle,
  onCountClick,
  tooltipDelay,
  note,
  level = 0,
  isExpanded,
  onToggle,
}: SideBarListItemProps) {
  const isDrawerOpen = useContext(DrawerIsOpen);
  const open = isOpenHere ?? isDrawerOpen;
  const fullTitle = `${(showTooltip && extraTitle) || title}${countSuffix(count, unread)}`;
  const isToldInFull = open && fullTitle === title;
  const Chevron = isExpanded ? ChevronDown : ChevronRight;
  return (
    <Row
      className={selected ? 'selected' : undefined}
      style={open && level > 0 ? ({ '--level': level } as CSSProperties) : undefined}
    >
      <AppTooltip
        title={isToldInFull ? undefined : fullTitle}
        placement="left"
        enterDelay={tooltipDelay}
        enterNextDelay={tooltipDelay}
        slotProps={open && (clearIcon || unread > 0) ? BEYOND_ICON : undefined}
      >
        <ButtonBase
          className="entry"
          onClick={clickAction}
          disabled={disabled}
          aria-current={selected || undefined}
        >
          {icon}
          {open && (
            // Where the tooltip says more, the one of cut texts stays away.
            <EllipsisText className="title" data-tip={isToldInFull ? undefined : ''}>
              {title}
            </EllipsisText>
          )}
          {open && note && <span className="note">{note}</span>}
        </ButtonBase>
      </AppTooltip>
      {open && isExpanded !== undefined && (
        <button
          className="expander"
          aria-label={`${title}: ${isExpanded ? 'свернуть' : 'развернуть'}`}
          onClick={onToggle}
        >
          <Chevron size={14} strokeWidth={2} aria-hidden />
        </button>
      )}
      {open && clearIcon && <span className="clear">{clearIcon}</span>}
      {open && unread > 0 && (
        <button className="unread" aria-label={`Не прочитано: ${unread}`} onClick={onCountClick}>
          {unread}
        </button>
      )}
    </Row>
  );
}
