/*
 * Renders the bar above the current tab from what the tab's screen and the areas declare. The
 * route comes from the store, `findScreen` turns it into a screen that may be undefined, and small
 * selectors ask that screen for its title, progress, outcome and flags, passing the tab key along.
 * The results decide which parts are drawn, and `TabPlace` hands the route to the parts inside. A
 * rendering error in one panel stops at that panel's own boundary, and one elsewhere in the bar at
 * the outer boundary.
 */
import { styled } from '@mui/material/styles';
import { PanelLeft } from 'lucide-react';
import { showDirectionMarks } from '../../../shared/text/showDirectionMarks';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { routeFamily, tabKey } from '../../../store/user/routes';
import { selectCurrentRoute } from '../../../store/user/selectors';
import { userActions } from '../../../store/user/userSlice';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { useAreas } from '../joinAreas';
import { MainMenuButton } from '../menu/MainMenuButton';
import { NotificationBell } from '../notices/NotificationBell';
import { ErrorBoundary } from '../ErrorBoundary';
import { TabPlace } from '../tabPlace';
import { SearchBox } from './SearchBox';

/**
 * Height of the bar in full screen. The progress gradient is the background of the same element,
 * so a running operation still shows in this strip.
 */
const FULL_SCREEN_STRIP_PX = 8;

/**
 * The right padding puts the centre of a last icon button at `rightRailCentre` from the bar's
 * edge: with a centre of 28 and a button of 40, it would be 28 - 20 = 8.
 */
const Bar = styled('div')(({ theme: { look } }) => ({
  flex: 'none',
  display: 'flex',
  alignItems: 'center',
  height: look.size.topBar,
  paddingRight: look.size.rightRailCentre - look.size.iconButton / 2,
  backgroundColor: look.surface.shell,
  // The menu and the bell are on every screen, so they stand out from the buttons of one screen.
  '& .strong': { color: look.icon.rest, '&:hover': { color: look.icon.hover } },
  // Invisible text that screen readers announce whenever it changes.
  '& > .heard': { position: 'absolute', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' },
  '&.fullScreen': { height: FULL_SCREEN_STRIP_PX, overflow: 'hidden' },
}));

/** Left part of the bar: menu, title with its extras, and the button of the drawer. */
const Head = styled('div')(({ theme: { look, typography } }) => ({
  // A long title shrinks before the panels do.
  flex: '0 1000 auto',
  display: 'flex',
  alignItems: 'center',
  minWidth: 0,
  paddingLeft: look.size.railCentre - look.size.iconButton / 2,
  paddingRight: 12,
  '&.beforeSearch': { flexShrink: 0, minWidth: look.size.drawerWide, maxWidth: '40%' },
  '&.beforeSearch.withDrawer': { maxWidth: look.size.drawerWide },
  '& .title': {
    ...typography.h6,
    margin: `0 6px 0 ${look.size.textStart - look.size.railCentre - look.size.iconButton / 2}px`,
  },
}));

/**
 * Takes the free width and keeps the panels at its right end. It shrinks by factor 1, against 1000
 * for the search box, or for the title where there is no search box.
 */
const Panels = styled('div')({
  flex: '1 1 auto',
  minWidth: 0,
  display: 'flex',
  justifyContent: 'flex-end',
  gap: 8,
  margin: '0 8px',
});

/** Shows the title, search box and panels of the current tab, and the notification bell. */
export const AppTopBar = () => {
  const route = useAppSelector(selectCurrentRoute);
  // A boundary catches only errors thrown below it, so the selectors that call into the screen run
  // in `BarOfTab` and not here.
  return (
    <ErrorBoundary isSilent subject={route}>
      <BarOfTab route={route} />
    </ErrorBoundary>
  );
};

const BarOfTab = ({ route }: { readonly route: string }) => {
  const dispatch = useAppDispatch();
  const { findScreen, list, panels } = useAreas();
  const screen = findScreen(route);
  const key = tabKey(route);
  // A title function decides the whole title alone. A fixed title is joined with the notes of the
  // areas, and empty parts drop out: "A", undefined and "B" give "A - B". The result is a string,
  // so an unchanged title compares equal although the array is new on each run.
  const title = useAppSelector((state) => {
    if (typeof screen?.title === 'function') return screen.title(state, key);
    const notes = list.map(({ titleNote }) => titleNote?.(state, key));
    return [screen?.title, ...notes].filter(Boolean).join(' - ');
  });
  const progress = useAppSelector((state) => screen?.progress?.(state, key));
  const outcome = useAppSelector((state) => screen?.outcome?.(state, key));
  const isFullScreen = useAppSelector((state) => screen?.isFullScreen?.(state, key) ?? false);
  const isDrawerOpen = useAppSelector(({ user }) => user.drawerIsOpen);
  // A screen with `search` but without `isShown` shows the box. When this is true, `screen.search`
  // exists, which the non-null assertions below rely on.
  const isSearchShown = useAppSelector(
    (state) => screen?.search !== undefined && (screen.search.isShown?.(state) ?? true),
  );
  const hasDrawer = useAppSelector((state) =>
    typeof screen?.hasDrawer === 'function' ? screen.hasDrawer(state) : screen?.hasDrawer,
  );
  const TitleExtras = screen?.TitleExtras;
  // At 40 percent the general text for a running operation is shown, at 100 the status of the
  // progress, and the normal title if there is no progress or it has no status.
  const shownTitle =
    progress && progress.percentsOfDone < 100 ? 'Выполнение операции' : (progress?.status ?? title);

  return (
    <TabPlace value={route}>
      <Bar
        className={isFullScreen ? 'fullScreen' : undefined}
        sx={({ look: { surface } }) => ({
          backgroundImage:
            progress &&
            `linear-gradient(to right, ${surface.progressFill} ${progress.percentsOfDone}%, ${surface.shell} ${progress.percentsOfDone}%)`,
        })}
      >
        {!isFullScreen && (
          <Head
            className={[isSearchShown && 'beforeSearch', hasDrawer && 'withDrawer'].filter(Boolean).join(' ')}
          >
            <MainMenuButton />
            <EllipsisText as="h1" className="title">
              {showDirectionMarks(shownTitle ?? '')}
            </EllipsisText>
            {TitleExtras && <TitleExtras />}
            {hasDrawer && (
              <span style={{ marginLeft: 'auto' }}>
                <AppIconButton
                  title={isDrawerOpen ? 'Свернуть' : 'Развернуть'}
                  icon={<PanelLeft />}
                  clickAction={() => dispatch(userActions.changeDrawerState())}
                />
              </span>
            )}
          </Head>
        )}
        <span role="status" className="heard">
          {showDirectionMarks((progress ? shownTitle : outcome) ?? '')}
        </span>
        {isSearchShown && <SearchBox key={route} search={screen!.search!} />}
        <Panels>
          {panels
            .filter(({ routes }) => routes === 'all' || routes.includes(routeFamily(route)))
            .map(({ Component }, index) => (
              // The route in the key closes an open panel when another tab is shown, for instance by a web service.
              <ErrorBoundary key={`${route} ${index}`} isSilent>
                <Component />
              </ErrorBoundary>
            ))}
        </Panels>
        {!isFullScreen && <NotificationBell />}
      </Bar>
    </TabPlace>
  );
};
