import { styled } from '@mui/material/styles';
import { Activity, memo, useEffect, useLayoutEffect, useRef } from 'react';
import { useAppSelector } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import type { UserTab } from '../../store/user/userState';
import { ErrorBoundary } from './ErrorBoundary';
import { useAreas } from './joinAreas';
import { comeUp, enterPage } from './keepFocus';
import { TabPlace } from './tabPlace';

const Page = styled('main')({
  flex: 1,
  minHeight: 0,
  display: 'flex',
  flexDirection: 'column',
  // It is as large as the window below its bars: a ring around it would show nothing.
  '&:focus': { outline: 'none' },
});

interface TabPageProps extends Pick<UserTab, 'route' | 'timesUnasked'> {
  readonly label?: string;
}

const TabPage = memo(({ route, label, timesUnasked = 0 }: TabPageProps) => {
  const Component = useAreas().findScreen(route)?.Component;
  const page = useRef<HTMLElement>(null);
  // Before the next key: its first field has just taken the focus.
  useLayoutEffect(() => comeUp(page.current!, timesUnasked), [timesUnasked]);
  // Not before the menu or dialog that has led here has given the focus back to where it was opened.
  useEffect(() => enterPage(page.current!), []);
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
 * The screens of all open tabs. Those not shown stay as they were left, with what was typed and how far it was
 * scrolled, but run no effects and hear nothing of the store until they are shown again.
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
