/*
 * Shows the notice that `selectPopUp` picks from the store, as a card in the upper right corner.
 * The card is not closed directly: `close` marks the notice as viewed in the store, and the card
 * goes or changes when the selector's result does. A timer calls `close`, unless the notice is a
 * question, and so do the links, the cross and a click on the card.
 */
import Grow from '@mui/material/Grow';
import Paper from '@mui/material/Paper';
import { styled } from '@mui/material/styles';
import { Check, CircleAlert, X } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { getDeclination } from '../../../shared/text/format';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { useAreas } from '../joinAreas';
import { PANEL_WIDTH } from '../topBar/TopBarDrawer';
import { NoticeActions } from './NoticeActions';
import { NoticeCause } from './NoticeCause';
import { NoticeText } from './NoticeText';
import { type PopUp, selectPopUp } from './noticeSelectors';

const SHOWN_MS = 5000;

/**
 * Stands 8 px to the left of an open side panel, whose width comes from a CSS variable. The second
 * value limits this in narrow windows: with a 400 px panel in a 700 px window, `right` is 332 and
 * not 408.
 */
const Card = styled(Paper)(({ theme: { look, palette, typography, zIndex } }) => ({
  ...typography.body2,
  position: 'fixed',
  zIndex: zIndex.snackbar,
  top: look.size.tabStrip + look.size.topBar + 8,
  right: `min(var(${PANEL_WIDTH}, 0px) + 8px, 100vw - 368px)`,
  display: 'flex',
  gap: 12,
  width: 360,
  padding: '16px 8px 16px 16px',
  borderRadius: look.radius.floating,
  cursor: 'default',
  '& > svg': { flex: 'none', color: palette.error.main },
  '& > .done': { color: look.status.done.text },
  '& .text': { flex: 1, minWidth: 0 },
  // Limits texts that list a hundred recipients. Nine lines are enough for the longest text about a single one.
  '& .lines': { display: '-webkit-box', overflow: 'hidden', WebkitLineClamp: 9, WebkitBoxOrient: 'vertical' },
  '& .more': { marginTop: 4, color: palette.text.secondary },
  '& .cross': { marginTop: -5 },
}));

/**
 * A `count` of 3 adds a line about 2 more notices; a `count` of 1 adds none.
 */
interface NoticePopUpProps {
  /** Number of unseen notices, including the shown one. */
  readonly count: number;
  /**
   * Hides the card without marking its notice as viewed, and no timer runs meanwhile.
   */
  readonly isHidden: boolean;
  readonly openLog: () => void;
}

/** Shows a new notice for some seconds. A notice that asks a question stays until it is answered. */
export const NoticePopUp = ({ count, isHidden, openLog }: NoticePopUpProps) => {
  const dispatch = useAppDispatch();
  const { findLinks } = useAreas();
  const popUp = useAppSelector(selectPopUp);
  // Keeps the text while the card fades out.
  const [last, setLast] = useState<PopUp>();
  // Sets state during rendering, so React renders again at once with the new value. The comparison
  // ends this after one round.
  if (popUp && popUp !== last) setLast(popUp);
  // Before the first notice both values are undefined, which is why the code below treats `place`
  // and `notice` as optional.
  const { place, notice } = popUp ?? last ?? {};
  const isQuestion = findLinks(notice?.title ?? '')?.isQuestion;
  const isShown = popUp !== undefined && !isHidden;

  const close = useCallback((): void => {
    if (place !== undefined) dispatch(userActions.setPopUpIsViewed({ routeName: place, value: true }));
  }, [dispatch, place]);

  // `notice` is a dependency although the effect does not read it: two notices in a row from the
  // same place leave `close` unchanged, and the second would otherwise get only the rest of the
  // first one's five seconds.
  useEffect(() => {
    if (!isShown || isQuestion) return;
    const timer = setTimeout(close, SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isShown, isQuestion, close, notice]);

  return (
    <Grow in={isShown} timeout={{ enter: 300, exit: 100 }} mountOnEnter unmountOnExit>
      <Card
        elevation={1}
        role="alert"
        onClick={() => {
          close();
          openLog();
        }}
      >
        {notice?.isDone ? <Check className="done" aria-hidden /> : <CircleAlert aria-hidden />}
        <div className="text">
          <div className="lines">
            <NoticeText title={notice?.title} />
          </div>
          <div className="lines">{notice && <NoticeCause notice={notice} />}</div>
          <NoticeActions title={notice?.title} close={close} />
          {count > 1 && (
            <div className="more">
              {`Еще ${count - 1} ${getDeclination(count - 1, ['уведомление', 'уведомления', 'уведомлений'])}`}
            </div>
          )}
        </div>
        <span className="cross">
          <AppIconButton
            title="Закрыть"
            icon={<X size={18} />}
            clickAction={(event) => {
              // Otherwise the click would reach the card and open the log as well.
              event.stopPropagation();
              close();
            }}
          />
        </span>
      </Card>
    </Grow>
  );
};
