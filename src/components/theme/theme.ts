import { createTheme, type ThemeOptions } from '@mui/material/styles';
import values from '../../constants/theme.json';
import { widgets } from './componentOverrides';

/** Colours, measures and icon sizes that the toolkit's own theme has no place for. */
export type Look = typeof values.look;

declare module '@mui/material/styles' {
  interface Theme {
    readonly look: Look;
  }
  interface ThemeOptions {
    look?: Look;
  }
}

export const theme = createTheme(values as unknown as ThemeOptions, widgets);
