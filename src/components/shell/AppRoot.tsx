/*
 * Puts the whole window together: the store, the areas and the theme wrap a frame with the tab
 * bar, the top bar and the pages of the tabs. The dialogs of all areas are drawn beside the frame
 * but inside the same providers, so they can use the store and the theme, whichever tab is open.
 */
import { styled } from '@mui/material/styles';
import { StrictMode } from 'react';
import { Provider } from 'react-redux';
import type { AppStore } from '../../store/createAppStore';
import { AppTheme } from '../theme/AppTheme';
import { type Areas, AreasContext } from './joinAreas';
import { ErrorBoundary } from './ErrorBoundary';
import { TabBar } from './tabs/TabBar';
import { TabPages } from './TabPages';
import { AppTopBar } from './topBar/AppTopBar';

/**
 * Exactly as high as the window and without scrolling of its own, so long content has to scroll
 * inside a page while the header stays in place.
 */
const Frame = styled('div')(({ theme: { look } }) => ({
  display: 'flex',
  flexDirection: 'column',
  height: '100vh',
  overflow: 'hidden',
  backgroundColor: look.surface.shell,
  // Border of a window without a system frame: an overlay that takes no space and ignores the pointer.
  '&.frameless::after': {
    content: '""',
    position: 'fixed',
    inset: 0,
    border: `1px solid ${look.line.strong}`,
    pointerEvents: 'none',
  },
}));

/**
 * Each dialog has its own boundary, so one that fails while rendering does not take down the pages
 * or the other dialogs. The index can serve as key as long as the areas keep their order.
 */
export const AppRoot = ({ store, areas }: { readonly store: AppStore; readonly areas: Areas }) => (
  <StrictMode>
    <Provider store={store}>
      <AreasContext value={areas}>
        <AppTheme>
          <Frame className={window.quorvex.isFrameless ? 'frameless' : undefined}>
            <header style={{ flex: 'none' }}>
              <TabBar />
              <AppTopBar />
            </header>
            <TabPages />
          </Frame>
          {areas.list
            .flatMap(({ dialogs = [] }) => dialogs)
            .map((Dialog, index) => (
              <ErrorBoundary key={index} isSilent>
                <Dialog />
              </ErrorBoundary>
            ))}
        </AppTheme>
      </AreasContext>
    </Provider>
  </StrictMode>
);
