import { styled } from '@mui/material/styles';

/** Width of the date column in pixels. In rows with three lines, the last line continues below the date. */
export const DATE_WIDTH = 130;

/** Wrapper around the table with the styles of all its rows. */
export const LetterListStyles = styled('div')(({ theme: { palette, typography } }) => ({
  display: 'contents',
  '& .line': {
    display: 'block',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
  },
  '& .people, & .beginning': { color: palette.text.secondary },
  '& .unread :is(.people, .subject)': { ...typography.subtitle2, color: palette.text.primary },
  '& time': { fontVariantNumeric: 'tabular-nums', letterSpacing: 0, color: palette.text.secondary },
  '& time.unread': { color: palette.text.primary },

  '& .heard': { position: 'absolute', width: 1, height: 1, overflow: 'hidden', clipPath: 'inset(50%)' },

  // Rows with three lines: the checkbox and the avatar are beside the first line.
  '& .row:has(.tall) .tick': { alignSelf: 'start', marginTop: 20 },
  '& .cell:has(.tall)': { overflow: 'visible' },
  '& .tall': {
    display: 'flex',
    gap: 12,
    '& > :not(.heard, .lines)': { marginTop: -4 },
    '& .lines': { flex: 1, minWidth: 0 },
    // The subject ends before the icons below the date.
    '& .subject': { marginRight: 'calc(-122px + var(--signs) * 26px)' },
    '& .beginning': { minHeight: 20, marginRight: -DATE_WIDTH },
  },
  '& .aboveBeginning': { display: 'block', paddingBottom: 20 },
}));
