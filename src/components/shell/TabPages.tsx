import { styled } from '@mui/material/styles';
import { Activity, memo, useEffect, useLayoutEffect, useRef } from 'react';
import { useAppSelector } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import type { UserTab } from '../../store/user/userState';
import { ErrorBoundary } from './ErrorBoundary';
import { useAreas } from './joinAreas';
import { blockStrayInput, restorePageFocus } from './keepFocus';
import { TabPlace } from './tabPlace';

const Page = styled('main')({
  flex: 1,
  minHeight: 0,
  display: 'flex',
  flexDirection: 'column',
  // The page fills the window, so a focus ring around it would tell the user nothing.
  '&:focus': { outline: 'none' },
});

interface TabPageProps extends Pick<UserTab, 'route' | 'timesUnasked'> {
  readonly label?: string;
}

const TabPage = memo(({ route, label, timesUnasked = 0 }: TabPageProps) => {
  const Component = useAreas().findScreen(route)?.Component;
  const page = useRef<HTMLElement>(null);
  // A layout effect runs before the next key press, which could otherwise type into the page's first field.
  useLayoutEffect(() => blockStrayInput(page.current!, timesUnasked), [timesUnasked]);
  // Not in the layout effect, because a closing menu or dialog would then return the focus to its opener afterwards.
  useEffect(() => restorePageFocus(page.current!), []);
  return (
    <TabPlace value={route}>
      <Page ref={page} aria-label={label} data-route={route}>
        <ErrorBoundary>{Component && <Component />}</ErrorBoundary>
      </Page>
    </TabPlace>
  );
});
TabPage.displayName = 'TabPage';

/**
 * The screens of all open tabs. Hidden screens keep typed text and scroll position, but run no effects and ignore store changes
 * until they are shown again.
 */
export const TabPages = () => {
  const current = useAppSelector(selectCurrentRoute);
  const startTabRoute = useAppSelector(({ user }) => user.startTabRoute);
  const tabs = useAppSelector(({ user }) => user.userTabs);
  return [{ route: startTabRoute, label: undefined, timesUnasked: 0 }, ...tabs]
    .filter(({ route }) => route !== startTabRoute || route === current)
    .map(({ route, label, timesUnasked }) => (
      <Activity key={route} mode={route === current ? 'visible' : 'hidden'}>
        <TabPage {...{ route, label, timesUnasked }} />
      </Activity>
    ));
};
