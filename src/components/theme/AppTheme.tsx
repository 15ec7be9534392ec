import './font.css';
import CssBaseline from '@mui/material/CssBaseline';
import { ThemeProvider } from '@mui/material/styles';
import { LucideProvider } from 'lucide-react';
import type { ReactNode } from 'react';
import { theme } from './theme';

const { iconSize, iconStroke } = theme.look;

/** Colours, type and spacing for everything inside, and the icons of icon buttons. */
export const AppTheme = ({ children }: { readonly children: ReactNode }) => (
  <ThemeProvider theme={theme}>
    <CssBaseline />
    <LucideProvider size={iconSize.button} strokeWidth={iconStroke}>
      {children}
    </LucideProvider>
  </ThemeProvider>
);
