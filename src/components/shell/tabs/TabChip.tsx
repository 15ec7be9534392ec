import { styled } from '@mui/material/styles';
import { CircleAlert, X } from 'lucide-react';
import type { KeyboardEvent, MouseEvent } from 'react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import type { UserTab } from '../../../store/user/userState';
import { EllipsisText } from '../../common/text/EllipsisText';

const Chip = styled('div')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  letterSpacing: 0,
  position: 'relative',
  // As wide as its label. Tabs shrink before the strip has to scroll.
  flex: '0 1 auto',
  display: 'flex',
  alignItems: 'center',
  minWidth: look.size.tabWidth,
  maxWidth: 2 * look.size.tabWidth,
  height: look.size.tab,
  paddingLeft: 10,
  borderRadius: `${look.radius.floating}px ${look.radius.floating}px 0 0`,
  color: palette.text.secondary,
  cursor: 'default',
  '& .label': { flex: '1 1 auto', minWidth: 0, marginRight: 8 },
  // An invisible copy of the label in the bolder font of the selected tab reserves its width, so that nothing moves on
  // selection.
  '& .label::after': {
    content: 'attr(data-name)',
    display: 'block',
    height: 0,
    overflow: 'hidden',
    visibility: 'hidden',
    whiteSpace: 'nowrap',
    fontWeight: typography.fontWeightMedium,
  },
  // Space for the close button. It shrinks before the label does.
  '&::after': { content: '""', width: 12, flexShrink: 1000 },
  '& .mark': { flex: 'none', marginRight: 5, color: palette.error.main },
  '& .cross': {
    display: 'none',
    flex: 'none',
    alignItems: 'center',
    justifyContent: 'center',
    width: 20,
    height: 20,
    borderRadius: look.radius.small,
    color: palette.text.secondary,
    '&:hover': { backgroundColor: look.line.strong, color: palette.text.primary },
  },
  '&:hover, &:focus-visible, &[aria-selected=true]': {
    color: palette.text.primary,
    '& .label': { marginRight: 0 },
    '& .cross': { display: 'flex' },
    '&::after': { display: 'none' },
  },
  '&:hover': { backgroundColor: look.row.selected },
  '&[aria-selected=true]': { backgroundColor: look.surface.shell, fontWeight: typography.fontWeightMedium },
  '&:focus-visible': { outlineOffset: look.focus.offsetInside },
  // A thin line between two tabs that are not selected.
  '&[aria-selected=false] + &[aria-selected=false]::before': {
    content: '""',
    position: 'absolute',
    left: 0,
    top: 11,
    height: 14,
    borderLeft: `1px solid ${look.line.field}`,
  },
  '&:hover::before, &:hover + &::before': { visibility: 'hidden' },
}));

interface TabChipProps {
  readonly tab: UserTab;
  readonly isCurrent: boolean;
  /** Whether the Tab key reaches this tab; the arrow keys reach the others. */
  readonly isInReach: boolean;
  readonly onSelect: () => void;
  readonly onClose: () => void;
  readonly onMenu: (event: MouseEvent) => void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
}

export const TabChip = ({
  tab,
  isCurrent,
  isInReach,
  onSelect,
  onClose,
  onMenu,
  onKeyDown,
}: TabChipProps) => {
  const isMarked = tab.hasNewError && !isCurrent;
  const name = showDirectionMarks(tab.label);
  return (
    <Chip
      role="tab"
      aria-selected={isCurrent}
      aria-label={isMarked ? `${tab.label}: есть новые ошибки` : tab.label}
      tabIndex={isInReach ? 0 : -1}
      // A click on the current tab must not take the focus from the field where the user is typing.
      onMouseDown={(event) => isCurrent && event.preventDefault()}
      onClick={onSelect}
      onAuxClick={(event) => event.button === 1 && onClose()}
      onContextMenu={onMenu}
      onKeyDown={onKeyDown}
    >
      {isMarked && <CircleAlert className="mark" size={14} strokeWidth={2} />}
      <span className="label" data-name={name}>
        <EllipsisText>{name}</EllipsisText>
      </span>
      <span
        className="cross"
        role="button"
        aria-label="Закрыть вкладку"
        onClick={(event) => {
          event.stopPropagation();
          onClose();
        }}
      >
        <X size={14} strokeWidth={2} />
      </span>
    </Chip>
  );
};
