import Box from '@mui/material/Box';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';

/** A framed group of settings with its title. */
export const SettingWrapper = ({
  title,
  children,
}: {
  readonly title: string;
  readonly children: ReactNode;
}) => (
  <Box
    component="section"
    aria-label={title}
    sx={{
      display: 'flex',
      flexDirection: 'column',
      gap: 3,
      p: 2,
      border: 1,
      borderColor: ({ look }) => look.line.strong,
      borderRadius: ({ look }) => `${look.radius.small}px`,
    }}
  >
    <Typography component="h2" variant="body1" sx={{ fontWeight: 500 }}>
      {title}
    </Typography>
    {children}
  </Box>
);
