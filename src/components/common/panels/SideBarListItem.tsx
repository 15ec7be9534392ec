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
  /** Number of letters in the folder. */
  readonly count?: number;
  readonly unread?: number;
  /** Whether texts are shown. Default: whether the drawer around the entry is open. */
  readonly open?: boolean;
  readonly disabled?: boolean;
  /** A button that replaces the number of unread letters while the pointer is on the entry. */
  readonly clearIcon?: ReactNode;
  /** Shows `extraTitle` instead of `title` in the tooltip. */
  readonly showTooltip?: boolean;
  readonly extraTitle?: string;
  readonly onCountClick?: (event: MouseEvent<HTMLElement>) => void;
  readonly tooltipDelay?: number;
  /** Grey text at the end of the line. */
  readonly note?: ReactNode;
  /** Nesting level, 0 for entries at the top. */
  readonly level?: number;
  /** Whether the nested entries are shown; undefined if there are none. */
  readonly isExpanded?: boolean;
  readonly onToggle?: () => void;
}

/** Returns " (3/21 письма)" for 3 unread letters of 21, or an empty string if letters are not counted. */
function countSuffix(count: number | undefined, unread = 0): string {
  if (count === undefined) return '';
  const word = getDeclination(
    count,
    unread > 0 ? ['письма', 'писем', 'писем'] : ['письмо', 'письма', 'писем'],
  );
  return ` (${unread > 0 ? `${unread}/` : ''}${count} ${word})`;
}

const LEVEL_PX = 18;

/** Moves the tooltip beyond the button or number that follows the title. */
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
    // Without letter spacing, the longest titles just fit.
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

/** An entry in the drawer at the left of a screen, such as a folder, a category or an address book. */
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
            // If the entry has a tooltip of its own, an empty `data-tip` prevents a second one from `EllipsisTip`.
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
