import useMediaQuery from '@mui/material/useMediaQuery';

/** Whether the window has to save room, as on small screens. */
export const useIsNarrowWindow = (): boolean => useMediaQuery('(max-width: 1199px)');
