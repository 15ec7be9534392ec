/*
 * Wraps its children in the MUI theme, the baseline styles and the icon defaults, and loads
 * `font.css` when imported.
 */
import './font.css';
import CssBaseline from '@mui/material/CssBaseline';
import { ThemeProvider } from '@mui/material/styles';
import { LucideProvider } from 'lucide-react';
import type { ReactNode } from 'react';
import { theme } from './theme';

/**
 * Read once at load, so a nested theme does not change icon defaults.
 */
const { iconSize, iconStroke } = theme.look;

/** Provides colours, fonts and spacing, and the default size of icons. */
export const AppTheme = ({ children }: { readonly children: ReactNode }) => (
  <ThemeProvider theme={theme}>
    <CssBaseline />
    <LucideProvider size={iconSize.button} strokeWidth={iconStroke}>
      {children}
    </LucideProvider>
  </ThemeProvider>
);
