/*
 * Draws the links that `useAreas` finds for the title of a notice, or nothing if there are none. A
 * click closes the surrounding view, runs the link and dispatches its result, if it returns one.
 */
import Link from '@mui/material/Link';
import { useAppDispatch } from '../../../store/state';
import { useAreas } from '../joinAreas';

interface NoticeActionsProps {
  readonly title?: string;
  /** Called before the action of a link. */
  readonly close: () => void;
}

/** Links that an area offers for its notices (`noticeLinks`). */
export const NoticeActions = ({ title = '', close }: NoticeActionsProps) => {
  const dispatch = useAppDispatch();
  const links = useAreas().findLinks(title)?.links ?? [];
  if (links.length === 0) return null;
  return (
    <div style={{ display: 'flex', gap: 24, marginTop: 4 }}>
      {links.map(({ label, run }) => (
        <Link
          key={label}
          component="button"
          variant="body2"
          onClick={(event) => {
            // The pop-up card opens the log on a click, so a link click must not reach it.
            event.stopPropagation();
            close();
            const reaction = run();
            if (reaction) dispatch(reaction);
          }}
        >
          {label}
        </Link>
      ))}
    </div>
  );
};
