import '@fontsource-variable/inter';
import CssBaseline from '@mui/material/CssBaseline';
import GlobalStyles from '@mui/material/GlobalStyles';
import { ThemeProvider } from '@mui/material/styles';
import type { ReactNode } from 'react';
import { theme } from './theme';

const scrollBars = (
  <GlobalStyles
    styles={{ '*': { scrollbarWidth: 'thin', scrollbarColor: `${theme.look.line.field} transparent` } }}
  />
);

/** Colours, type and spacing for everything inside. */
export const AppTheme = ({ children }: { readonly children: ReactNode }) => (
  <ThemeProvider theme={theme}>
    <CssBaseline />
    {scrollBars}
    {children}
  </ThemeProvider>
);
