/*
 * Draws one event of the log with its text, cause, links and time, and handles the mouse and
 * keyboard for it. The row itself takes the focus, and focusing it also selects it, so the arrow
 * keys move the selection along with the focus. Selection and unfolding are held by the parent and
 * arrive as props. Controls inside the row stop their clicks, so that these do not count as clicks
 * on the row.
 */
import { styled } from '@mui/material/styles';
import { Check, ChevronDown, CircleAlert, X } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { eventTime } from '../../../shared/text/dates';
import type { Notice } from '../../../store/user/userState';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { useToday } from '../../common/useToday';
import { NoticeActions } from './NoticeActions';
import { NoticeCause } from './NoticeCause';
import { NoticeText } from './NoticeText';

/** Number of characters that fit into about three lines. */
const SHORT_TITLE = 96;

/**
 * The time and the delete button take turns in the `.end` column. Its fixed width keeps the text
 * from shifting when one replaces the other on hover or focus.
 */
const Row = styled('li')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  display: 'flex',
  gap: 8,
  padding: '12px 10px 12px 24px',
  borderBottom: `1px solid ${look.row.line}`,
  color: palette.text.secondary,
  cursor: 'default',
  '&.new': { color: palette.text.primary, fontWeight: typography.fontWeightBold },
  '&:hover': { backgroundColor: look.row.hover },
  '&[aria-current]': { backgroundColor: look.row.selected },
  '&:focus-visible': { outlineOffset: look.focus.offsetInside },
  '& > svg': { flex: 'none', marginTop: 2, color: palette.error.main },
  '& > .done': { color: look.status.done.text },
  '& .text': { flex: 1, minWidth: 0 },
  '& .cut': { display: '-webkit-box', overflow: 'hidden', WebkitLineClamp: 3, WebkitBoxOrient: 'vertical' },
  '& .end': {
    flex: 'none',
    width: 52,
    textAlign: 'right',
    fontVariantNumeric: 'tabular-nums',
    fontWeight: 400,
  },
  '& .time': { marginRight: 14 },
  // The button is higher than a line of text: without the negative margin it would stretch the row on hover.
  '& .cross': { display: 'none', justifyContent: 'flex-end', margin: '-3px 0' },
  '&:hover .cross, &:focus-within .cross': { display: 'flex' },
  '&:hover .time, &:focus-within .time': { display: 'none' },
  '& .turned svg': { transform: 'rotate(180deg)' },
}));

interface EventLogItemProps {
  readonly notice: Notice;
  readonly isSelected: boolean;
  readonly select: () => void;
  /** The whole text is shown, not only its first three lines. */
  readonly isUnfolded: boolean;
  /**
   * Toggles the event: the same callback unfolds it and folds it again.
   */
  readonly fold: () => void;
  readonly remove: () => void;
  readonly openJournal: () => void;
  readonly closeLog: () => void;
}

export const EventLogItem = ({
  notice,
  isSelected,
  select,
  isUnfolded,
  fold,
  remove,
  openJournal,
  closeLog,
}: EventLogItemProps) => {
  useToday();
  // An event without `viewed` counts as new. The empty default for `title` keeps the length check
  // below valid; a title of 96 characters gets no unfold button, one of 97 does.
  const { title = '', timestamp = '', viewed, isDone } = notice;
  /** Removes the event. Before that, moves the focus to the next event, so that the user can go on with the keyboard. */
  const removeFrom = (row: Element): void => {
    // The focus must move while the row still exists, or it would be lost together with the row.
    // For the last event it goes to the previous one, and for a single event there is no neighbour
    // and nothing is focused.
    ((row.nextElementSibling ?? row.previousElementSibling) as HTMLElement | null)?.focus();
    remove();
  };

  const onKeyDown = (event: KeyboardEvent<HTMLElement>): void => {
    // Key presses in the buttons and links of the row bubble up to here. Without this check, Enter
    // on a link would open the journal, and Delete on a button would remove the event.
    if (event.target !== event.currentTarget) return;
    const neighbour = { ArrowDown: 'nextElementSibling', ArrowUp: 'previousElementSibling' } as const;
    if (event.key === 'Enter') openJournal();
    else if (event.key === 'Delete') removeFrom(event.currentTarget);
    else if (event.key in neighbour) {
      // At either end of the list the sibling is null, so the focus stays where it is; it does not
      // wrap around as in the main menu.
      const row = event.currentTarget[neighbour[event.key as keyof typeof neighbour]];
      (row as HTMLElement | null)?.focus();
    } else return;
    // Reached only for the keys handled above, because others return first. It keeps the arrow
    // keys from also scrolling the list.
    event.preventDefault();
  };

  const Sign = isDone ? Check : CircleAlert;
  return (
    <Row
      tabIndex={0}
      aria-current={isSelected || undefined}
      className={viewed ? undefined : 'new'}
      onClick={select}
      onFocus={select}
      onDoubleClick={openJournal}
      onKeyDown={onKeyDown}
    >
      {!viewed && (
        <Sign className={isDone ? 'done' : undefined} size={16} strokeWidth={2} aria-label="Новое" />
      )}
      <div className="text">
        <div className={isUnfolded ? undefined : 'cut'}>
          <NoticeText title={title} />
        </div>
        <NoticeCause notice={notice} />
        <NoticeActions title={title} close={closeLog} />
      </div>
      {title.length > SHORT_TITLE && (
        <AppIconButton
          small
          title={isUnfolded ? 'Свернуть' : 'Развернуть'}
          className={isUnfolded ? 'turned' : undefined}
          icon={<ChevronDown size={18} />}
          clickAction={(event) => {
            event.stopPropagation();
            fold();
          }}
        />
      )}
      <div className="end">
        <span className="time">{eventTime(timestamp)}</span>
        <span className="cross">
          <AppIconButton
            small
            title="Удалить"
            icon={<X size={16} strokeWidth={2} />}
            clickAction={(event) => {
              // Without this the click would go on to the row and select the event that is being
              // removed.
              event.stopPropagation();
              removeFrom(event.currentTarget.closest('li')!);
            }}
          />
        </span>
      </div>
    </Row>
  );
};
