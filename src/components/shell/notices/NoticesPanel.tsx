/*
 * Draws the drawer with the event log, fed by two lists in the store: the one for the current
 * route and the one under 'global'. With a tab open, the user switches between them, while the
 * start page merges them. `places` holds the keys of the lists on screen, and marking as seen and
 * clearing both go through it. Events are marked only on leaving, so new ones stay highlighted
 * while they are being read.
 */
import Link from '@mui/material/Link';
import { ArrowRight, BellOff, Trash2 } from 'lucide-react';
import { useId } from 'react';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { NoticePlace } from '../../../store/user/errors';
import type { ListedNotice } from '../../../store/user/userState';
import { selectCurrentTab, selectErrorRoute } from '../../../store/user/selectors';
import { userActions } from '../../../store/user/userSlice';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EmptyList } from '../../common/panels/EmptyList';
import { Stacked } from '../../common/layout';
import { PageTabs } from '../../common/panels/PageTabs';
import { TabPanel } from '../../common/panels/TabPanel';
import { useAreas } from '../joinAreas';
import { TopBarDrawer } from '../topBar/TopBarDrawer';
import { EventList } from './EventList';
import { countNew, selectNotices } from './noticeSelectors';

/**
 * A count of 3 turns "Другие" into "Другие 3"; a count of 0 leaves the label as it is.
 */
const withCount = (label: string, count: number): string => (count > 0 ? `${label} ${count}` : label);

interface NoticesPanelProps {
  readonly isOpen: boolean;
  readonly place: NoticePlace;
  readonly choosePlace: (place: NoticePlace) => void;
  readonly close: () => void;
}

/** Lists the events of the current tab and those of the whole program. Leaving a list marks its events as seen. */
export const NoticesPanel = ({ isOpen, place, choosePlace, close }: NoticesPanelProps) => {
  const dispatch = useAppDispatch();
  const { findService } = useAreas();
  const route = useAppSelector(selectErrorRoute);
  const tab = useAppSelector(selectCurrentTab);
  const ofTab = useAppSelector((state) => selectNotices(state, route));
  const ofProgram = useAppSelector((state) => selectNotices(state, 'global'));

  // The start page shows both lists as one.
  const places = tab ? [place] : ['global', route];
  const notices = places.flatMap((from) => (from === 'global' ? ofProgram : ofTab));
  // Compares the times as text in descending order, and events without a time go last. Sorting in
  // place is allowed because `flatMap` has just made a new array, so the lists from the store keep
  // their order.
  if (!tab) notices.sort((a, b) => (b.timestamp ?? '').localeCompare(a.timestamp ?? ''));

  const row = useId();
  const page = place === 'global' ? 1 : 0;
  // One filled list is enough to show both page tabs, so the user can see that there are events on
  // the other page.
  const hasPages = tab !== undefined && (ofTab.length > 0 || ofProgram.length > 0);

  const markSeen = (): void => {
    for (const from of places) dispatch(userActions.viewAllMsgInTab(from));
  };
  // Closing the drawer, following a link in an event and opening the journal all come through
  // here, so none of them skips the marking.
  const leave = (): void => {
    markSeen();
    close();
  };
  const remove = (notice: ListedNotice): void => {
    // The store deletes by place and index, and in the merged list the index on screen can differ
    // from both. An event shown third may be the first of `ofTab`, and then index 0 is sent with
    // `route`. The lookup compares objects, so `notice` must be the very object from one of these
    // lists.
    const [routeName, list] = ofTab.includes(notice) ? [route, ofTab] : ['global', ofProgram];
    dispatch(userActions.deleteOneErrorMsg({ routeName, index: list.indexOf(notice) }));
  };
  const openJournal = (): void => {
    leave();
    dispatch(userActions.createNewTab({ route: '/journal/:0', label: 'Журнал событий' }));
  };

  return (
    <TopBarDrawer
      isOpen={isOpen}
      close={leave}
      title="События"
      actions={
        <AppIconButton
          title="Очистить список"
          disabled={notices.length === 0}
          icon={<Trash2 />}
          clickAction={() => places.forEach((from) => dispatch(userActions.deleteAllErrorMsg(from)))}
        />
      }
      foot={
        <Link
          component="button"
          variant="body2"
          sx={{ display: 'flex', alignItems: 'center', gap: 1 }}
          onClick={openJournal}
        >
          Перейти в журнал
          <ArrowRight size={16} strokeWidth={2} aria-hidden />
        </Link>
      }
    >
      {hasPages && (
        <PageTabs
          {...{ row }}
          label="Вкладки уведомлений"
          titles={[
            withCount(findService(route) ?? tab.label, countNew(ofTab)),
            withCount('Другие', countNew(ofProgram)),
          ]}
          value={page}
          onChange={(next) => {
            // Marks the list that is being left: `places` still holds the old choice from this
            // render.
            markSeen();
            choosePlace(next === 0 ? route : 'global');
          }}
        />
      )}
      <TabPanel as={Stacked} row={hasPages ? row : undefined} index={page}>
        {notices.length === 0 ? (
          <EmptyList icon={BellOff} text="Нет уведомлений" />
        ) : (
          <EventList {...{ notices, remove, openJournal }} closeLog={leave} />
        )}
      </TabPanel>
    </TopBarDrawer>
  );
};
