import useMediaQuery from '@mui/material/useMediaQuery';

/** Whether the window is so narrow that screens must save space. */
export const useIsNarrowWindow = (): boolean => useMediaQuery('(max-width: 1199px)');
