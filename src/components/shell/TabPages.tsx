import { styled } from '@mui/material/styles';
import { Activity, memo } from 'react';
import { useAppSelector } from '../../store/state';
import { selectCurrentRoute } from '../../store/user/selectors';
import { ErrorBoundary } from './ErrorBoundary';
import { useAreas } from './joinAreas';
import { TabPlace } from './tabPlace';

const Page = styled('main')({
  flex: 1,
  minHeight: 0,
  display: 'flex',
  flexDirection: 'column',
});

const TabPage = memo(({ route }: { readonly route: string }) => {
  const Component = useAreas().findScreen(route)?.Component;
  return (
    <TabPlace value={route}>
      <Page>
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
  const routes = [startTabRoute, ...tabs.map(({ route }) => route)];
  return routes
    .filter((route) => route !== startTabRoute || route === current)
    .map((route) => (
      <Activity key={route} mode={route === current ? 'visible' : 'hidden'}>
        <TabPage route={route} />
      </Activity>
    ));
};
