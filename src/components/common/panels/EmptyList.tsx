import Box from '@mui/material/Box';
import Typography from '@mui/material/Typography';
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface EmptyListProps {
  readonly icon: LucideIcon;
  readonly text: ReactNode;
  /** Shown below the text, such as a button that adds the first entry. */
  readonly children?: ReactNode;
}

/** A placeholder in the middle of a list or panel that has nothing to show. */
export const EmptyList = ({ icon: Icon, text, children }: EmptyListProps) => (
  <Box
    sx={{
      display: 'flex',
      flexDirection: 'column',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 2,
      height: '100%',
      p: 3,
      textAlign: 'center',
      color: ({ look }) => look.icon.quiet,
    }}
  >
    <Icon size={40} strokeWidth={1.25} aria-hidden />
    <Typography variant="body1" color="textSecondary">
      {text}
    </Typography>
    {children}
  </Box>
);
