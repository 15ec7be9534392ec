import { createTheme, type ThemeOptions } from '@mui/material/styles';
import values from '../../constants/theme.json';
import { componentOverrides } from './componentOverrides';

/** Colours, sizes and icon sizes for which MUI's theme has no properties. */
export type Look = typeof values.look;

declare module '@mui/material/styles' {
  interface Theme {
    readonly look: Look;
  }
  interface ThemeOptions {
    look?: Look;
  }
}

export const theme = createTheme(values as unknown as ThemeOptions, componentOverrides);
